/*
 * Runs the page where an administrator sets the type of a chat, handles its invite links and
 * answers join requests. `remote` loads the list and `draw` keeps the latest answer in `shown`,
 * from which the handlers read. Changes go through `change`, which sends the work and then loads
 * the list again, so the page shows what the service holds and not a local guess. Events for this
 * chat and a resync reload it as well, and all listeners end with the page's `signal`.
 */
import { kindName } from '#common/chats/kindname';
import { ago, bareLink, dayMonth, hm } from '#common/format';
import type { ChatInvites, InviteLink, JoinRequest } from '#common/records/invites';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { all, checkUser, number, record, text, time } from '#core/records';
import { busy, onActs, showError } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { choiceRow, row } from '#kit/rows';
import { shareOut } from '#kit/share';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openUser } from '#screens';
import { newLink } from './newlink';
import './invites.css';

const link = record<InviteLink>(
  { code: text, link: text, name: text, uses: number, max_uses: number, expires_at: time },
  ['code', 'link'],
  {
    name: '',
    uses: 0,
    max_uses: 0,
  },
);
/**
 * A request without a user is of no use here, as the row and the answer to it both need one.
 */
const request = record<JoinRequest>({ user: checkUser, created_at: time }, ['user'], { created_at: 0 });
/**
 * Both lists must be there, since `content` searches and counts them. The username is not
 * required: a private chat has none.
 */
const checkInvites = record<ChatInvites>({ invites: all(link), requests: all(request), username: text }, ['invites', 'requests']);

const shareLink = (link: string, title: string): Promise<void> => shareOut(`${title}\n${link}`, { title, url: link }, link);

/** The state and limits of a link. */
function aboutLink({ expired, uses, max_uses, expires_at, approval }: InviteLink): string {
  const facts = [
    expired && (max_uses && uses >= max_uses ? 'использована' : 'истекла'),
    `вступили ${uses}${max_uses ? ` из ${max_uses}` : ''}`,
    !!expires_at && !expired && `до ${dayMonth(expires_at)}, ${hm(expires_at)}`,
    approval && 'по заявке',
  ];
  // Facts that don't apply are falsy and drop out. A link with 3 uses of 10 and approval gives
  // «вступили 3 из 10 · по заявке». An expired one with 10 of 10 starts with «использована»; with
  // no limit it starts with «истекла».
  return facts.filter(Boolean).join(' · ');
}

/**
 * The row carries the code in `data-id`, by which the click finds the link in `shown`. A link
 * without a name shows its address instead.
 */
const linkRow = (invite: InviteLink): Html => html`
  <button type="button" class="item" data-act="link" data-id="${invite.code}">
    <span class="tile ${!invite.expired && 'blue'}">${icon('link', 20)}</span>
    <span class="grow invite-link">${invite.name || bareLink(invite.link)}<small>${aboutLink(invite)}</small></span>${icon('more', 20)}
  </button>`;

const requestRow = ({ user, created_at }: JoinRequest): Html =>
  userItem(user, {
    size: 42,
    sub: [user.username && `@${user.username}`, ago(created_at)].filter(Boolean).join(' · '),
    buttons: (named) => html`
      <button type="button" class="icon-btn" data-act="decline" title="Отклонить" ${named('Отклонить')}>${icon('close')}</button>
      <button type="button" class="btn primary small" data-act="accept" ${named('Принять')}>Принять</button>`,
  });

/**
 * Draws the whole page from one answer. The primary link gets its own block, and the others are
 * listed below. Without a primary link that block is missing, and so are the buttons that need it.
 */
function content(chat: Chat, { invites, requests, is_public, username }: ChatInvites): Html {
  const { what, of, into } = kindName(chat);
  const [closed, found] = what === 'группа' ? ['Частная', 'Публичная'] : ['Частный', 'Публичный'];
  // Public takes both the flag and a name. The flag without a name is drawn as private.
  const open = is_public && !!username;
  const main = invites.find((invite) => invite.primary);
  return html`
    <h2 class="section">Тип ${of}</h2>
    <div class="list" role="radiogroup" aria-label="Тип">
      ${choiceRow('private', closed, !open, { sub: 'Не находится в поиске. Вступить можно только по пригласительной ссылке' })}
      ${choiceRow('public', found, open, { sub: open ? `Ссылка: @${username}` : 'Ссылка @имя, видно в поиске, вступить может любой' })}
    </div>
    ${
      main &&
      html`
        <h2 class="section">Основная пригласительная ссылка</h2>
        <div class="list">
          <button type="button" class="item" data-act="copy"><span class="grow invite-link">${bareLink(main.link)}</span>${icon('copy', 20)}</button>
        </div>
        <div class="qa-row invite-acts">
          <button type="button" class="qa" data-act="copy">${icon('copy')}Копировать</button>
          <button type="button" class="qa" data-act="share">${icon('share')}Поделиться</button>
        </div>
        <p class="note">Вступили по ссылке: ${main.uses}</p>
        <div class="list">${row('reset', 'Сбросить ссылку', { icon: 'refresh', danger: true })}</div>`
    }
    ${
      !!requests.length &&
      html`
        <h2 class="section">Заявки на вступление <span class="badge">${requests.length}</span></h2>
        <div class="list">${each(requests, requestRow)}</div>`
    }
    <h2 class="section">Дополнительные ссылки</h2>
    <div class="list">
      ${row('create', 'Создать ссылку', { icon: 'plus', sub: 'С названием, сроком, лимитом или вступлением по заявке' })}
      ${each(
        invites.filter((invite) => !invite.primary),
        linkRow,
      )}
    </div>
    <p class="note">Любой, у кого есть ссылка, сможет ${chat.type === 'channel' ? 'подписаться' : 'вступить'} ${into}. Если ссылка попала не туда — сбросьте её: старая перестанет работать.</p>`;
}

/** The page with the access to a group or channel: its invite links and the requests to join. */
export function linksPage(chat: Chat, onChange?: () => void): void {
  const { id, title } = chat;
  const path = `/api/chats/${id}`;
  const { el, signal, close } = page({ title: 'Тип и ссылки', body: html`<div class="page-body"></div>` });
  const body = $('.page-body', el)!;
  let shown: ChatInvites;
  const list = remote<ChatInvites>(body, {
    load: () => api.get(`${path}/invites`, { as: checkInvites, signal }),
    draw(answer) {
      shown = answer;
      redraw(body, content(chat, answer));
    },
    signal,
  });
  // Requests to other chats are ignored, while a resync may have changed anything and always
  // reloads.
  bus.on('ws:join_request', ({ chat_id }) => chat_id === id && void list.reload(), { signal });
  bus.on('resync', () => void list.reload(), { signal });
  bus.on('chat_removed', (chatId) => chatId === id && close(), { signal });

  // Can promise a link because the buttons that call it are drawn only if there is a primary one.
  const main = () => shown.invites.find((invite) => invite.primary)!;
  /** Loads the list again, also after an error: another administrator may have been faster. */
  const change = async (work: () => Promise<unknown>, told = true) => {
    // `onChange` is called after success alone, and before the reload. An error goes on to the
    // caller once the reload is done, so a dialog or `run` can still show it.
    try {
      await work();
      if (told) onChange?.();
    } finally {
      await list.reload();
    }
  };
  const revoke = ({ code }: InviteLink) => api.post(`${path}/invites/${code}/revoke`);
  // `approve` also serves as `told`: accepting adds a member and is passed on to `onChange`,
  // declining is not.
  const answer = (button: HTMLElement, approve: boolean) =>
    busy(button, () =>
      change(async () => {
        // The row around the button holds the id of the user who asks.
        await api.post(`${path}/requests/${button.closest<HTMLElement>('.item')!.dataset.id}`, { approve });
        if (approve) toast('Принят(а)');
      }, approve),
    );

  const save = (wanted: Pick<Partial<Chat>, 'is_public' | 'username'>) =>
    change(async () => {
      // The answer is stored first, so the rest of the application has the new type too.
      upsertChat(await api.patch<Chat>(path, wanted));
      toast('Сохранено');
    });

  async function makePublic(): Promise<void> {
    const send = async (name: string) => name && (await save({ username: name.replace(/^@/, ''), is_public: true }));
    await promptDlg('Публичная ссылка', shown.username ?? '', 'Имя ссылки @ (латиница, цифры, _)', false, 33, send);
  }

  async function makePrivate(): Promise<void> {
    const { what, whom } = kindName(chat);
    const hidden = what === 'группа' ? 'частной' : 'частным';
    const text = `Публичная ссылка @${shown.username} перестанет работать, ${what} пропадёт из поиска. Новые участники смогут вступить только по пригласительной ссылке.`;
    // Asks first only if there is a public name to lose. Otherwise the change is sent at once.
    if (!shown.username || (await confirmDlg(`Сделать ${whom} ${hidden}?`, text, `Сделать ${hidden}`))) await save({ is_public: false });
  }

  async function linkMenu(invite: InviteLink): Promise<void> {
    // Each choice carries the function to run, and closing the menu without a choice runs nothing.
    // Deleting passes false, so `onChange` is not called for an additional link.
    const run = await actionSheet<() => unknown>(
      [
        { label: 'Копировать', icon: 'copy', value: () => copyText(invite.link) },
        { label: 'Поделиться', icon: 'share', value: () => shareLink(invite.link, title) },
        { label: 'Удалить ссылку', icon: 'trash', danger: true, value: () => change(() => revoke(invite), false) },
      ],
      invite.name || 'Ссылка',
    );
    await run?.();
  }

  async function reset(button: HTMLElement): Promise<void> {
    // Taken before the question, because a reload may replace `shown` while the dialog is open.
    // What gets revoked is the link the user was looking at.
    const before = main();
    const text = 'Старая ссылка перестанет работать, будет создана новая.';
    if (!(await confirmDlg('Сбросить ссылку?', text, 'Сбросить', true))) return;
    // Sends just the revocation. The new link comes with the reload in `change`.
    const renew = async () => {
      await revoke(before);
      toast('Создана новая ссылка');
    };
    await busy(button, () => change(renew));
  }

  // For work started by a click that nobody waits for: without the catch a failure would go
  // unseen.
  const run = (work: Promise<unknown>) => void work.catch(showError);
  onActs(body, {
    copy() {
      haptic(8);
      void copyText(main().link, 'Ссылка скопирована');
    },
    share: () => run(shareLink(main().link, title)),
    reset: (button) => run(reset(button)),
    accept: (button) => answer(button, true),
    decline: (button) => answer(button, false),
    create: () => newLink(id, () => void list.reload()),
    link({ dataset }) {
      // The lookup may find nothing if the list has changed since it was drawn; then the click
      // does nothing.
      const invite = shown.invites.find(({ code }) => code === dataset.id);
      if (invite) run(linkMenu(invite));
    },
  });
  // Handles clicks by their place in the markup, without `data-act`: the main part of a request
  // opens the user's profile, and a radio row changes the type. Choosing public again on a public
  // chat opens the dialog with the current name, which is how it is renamed.
  body.addEventListener('click', ({ target }) => {
    const asking = (target as Element).closest('.item-main')?.closest<HTMLElement>('[data-id]');
    if (asking) void openUser(Number(asking.dataset.id));
    const kind = (target as Element).closest<HTMLElement>('[role="radio"]');
    if (kind) run(kind.dataset.value === 'public' ? makePublic() : makePrivate());
  });
}
