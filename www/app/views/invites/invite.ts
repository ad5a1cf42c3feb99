/*
 * Shows an invitation in a sheet and lets the user join, ask to join, or open the chat. `load`
 * fetches the preview into the shared `invite`, and `card` draws it. Every later change, from a
 * sent request or from a chat event, is written into that same object and the card is drawn again,
 * so label, note and button follow from one state. The sheet's `signal` ends the fetch and the
 * listener, and tells `enter` whether the user is still there.
 */
import { kindName } from '#common/chats/kindname';
import { plural } from '#common/format';
import { plainText } from '#common/messages/plaintext';
import { coins } from '#common/money';
import type { InvitePreview } from '#common/records/invites';
import type { Chat } from '#common/types';
import { people } from '#core/answers';
import { ApiError, api, isRefused } from '#core/api';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { type Check, checkChat, record } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { vb } from '#kit/names';
import { cameUp } from '#kit/resting';
import { sheet } from '#kit/sheet';
import { emptyState, fault } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openChat, subscribeToChannel } from '#screens';
import './invites.css';

const SENT = 'Заявка отправлена';

/**
 * The order decides: membership beats a pending request, and that beats the need for approval. A
 * member of a chat with approval and an old request still gets «Открыть».
 */
function buttonLabel({ chat, member, requested, approval }: InvitePreview): string {
  if (member) return 'Открыть';
  if (requested) return SENT;
  if (approval) return 'Отправить заявку';
  return chat.type === 'channel' ? 'Подписаться' : `Вступить ${kindName(chat).into}`;
}

/**
 * A public chat shows just the count, a private one also a lock and its kind. A missing count is
 * shown as 0.
 */
function about(chat: InvitePreview['chat']): Html {
  const count = chat.members_count ?? 0;
  const people =
    chat.type === 'channel'
      ? plural(count, 'подписчик', 'подписчика', 'подписчиков')
      : plural(count, 'участник', 'участника', 'участников');
  if (chat.is_public) return html`${people}`;
  const { what } = kindName(chat);
  return html`${icon('lock', 16)}${what === 'группа' ? 'Частная' : 'Частный'} ${what} · ${people}`;
}

/**
 * With no friends the block is left out. Faces stop at four but the text counts everyone: six
 * friends give four faces and «и ещё 5».
 */
function known(friends: InvitePreview['friends']): Html | false {
  const [first, ...others] = friends;
  if (!first) return false;
  return html`
    <div class="known">
      <span class="faces">${friends.slice(0, 4).map((friend) => avatar(friend, 28))}</span>
      <span>${others.length ? `${first.name} и ещё ${others.length} из ваших друзей` : `${first.name} уже здесь`}</span>
    </div>`;
}

/**
 * The button is disabled while a request is pending, but not for a member, who can still open the
 * chat.
 */
function card(invite: InvitePreview): Html {
  const { chat, friends, approval, member, requested } = invite;
  return html`
    <div class="invite-card">
      ${avatar(chat, 96)}
      <h3>${chat.title}${vb(chat)}</h3>
      <small>${about(chat)}</small>
      ${chat.description && html`<p>${plainText(chat.description)}</p>`}
      ${known(friends)}
      ${!!chat.sub_price && html`<p class="invite-price">Платный канал: ${coins(chat.sub_price)} в месяц</p>`}
      ${approval && !member && html`<p class="invite-note">Вступление по заявке — администратор рассмотрит её и добавит вас</p>`}
      <button type="button" class="btn primary wide" data-act="enter" ${requested && !member && html`disabled`}>${buttonLabel(invite)}</button>
    </div>`;
}

/**
 * An answer must have a chat. Missing friends become an empty list, which `known` relies on when
 * it takes the list apart.
 */
const answer = record<InvitePreview>({ chat: checkChat as Check<unknown> as Check<InvitePreview['chat']>, friends: people }, ['chat'], {
  friends: [],
});

/**
 * Shows the chat behind an invite link, with a button to join. An `unasked` invitation was opened by another page, and
 * its button ignores the first click.
 */
export async function openInvite(code: string, unasked?: boolean): Promise<void> {
  // Links may carry the code with a leading plus: `+abcdef` asks for `/api/invite/abcdef`.
  const path = `/api/invite/${encodeURIComponent(code.replace(/^\+/, ''))}`;
  const { el, body, signal, close } = sheet({ title: 'Приглашение' });
  const name = (title: string) => {
    $('h2', el)!.textContent = el.ariaLabel = title;
  };
  let invite: InvitePreview;

  const load = async () => {
    fill(body, html`<div class="invite-wait"><span class="spin"></span></div>`);
    try {
      invite = await api.get(path, { as: answer, signal });
    } catch (error) {
      // Closing the sheet aborts the request, and then there is nothing left to draw on.
      if (signal.aborted) return;
      // Only an answer of the service means that the link is broken. Other errors may pass.
      const broken = error instanceof ApiError && error.status >= 400 && error.status < 500;
      return fill(body, broken ? emptyState('link', 'Ссылка не работает', error.message) : fault(error));
    }
    name(`Приглашение ${kindName(invite.chat).into}`);
    fill(body, card(invite));
    if (unasked) cameUp([body], unasked);
    // An administrator may accept the user's request while the sheet is open.
    bus.on(
      `chat:${invite.chat.id}`,
      ({ member, members_count }) => {
        // Acts once, on the change to membership. From then on `enter` opens the chat instead of
        // posting a join.
        if (!member || invite.member) return;
        invite.member = true;
        invite.chat.members_count = members_count;
        fill(body, card(invite));
      },
      { signal },
    );
  };

  // Returns the stored chat if the user is in at once, or null if the answer stands for a request.
  // A refusal is thrown on after the paid subscription is opened.
  const join = async (): Promise<Chat | null> => {
    try {
      const { requested, chat } = await api.post<{ requested?: boolean; chat?: Chat }>(`${path}/join`);
      if (!requested && chat) return upsertChat(chat);
      invite.requested = true;
      haptic(15);
      toast(SENT);
    } catch (error) {
      if (isRefused(error, 'subscribers_only')) void subscribeToChannel(invite.chat as Chat);
      throw error;
    }
    return null;
  };

  const enter = async (button: HTMLElement) => {
    const { id } = invite.chat;
    // A member needs no request to the service.
    if (invite.member) {
      close();
      return openChat(id);
    }
    const chat = await busy(button, join);
    // No chat means a sent request or a failed join. Only the first has set `requested` and
    // changes the card.
    if (!chat) return invite.requested ? fill(body, card(invite)) : undefined;
    // The success is told even if the sheet is closed by now, since the join did happen.
    haptic(20);
    toast(invite.chat.type === 'channel' ? 'Вы подписались 🎉' : `Вы ${kindName(invite.chat).at} 🎉`);
    // The sheet was closed meanwhile, and the user is somewhere else.
    if (signal.aborted) return;
    close();
    await openChat(id, chat);
  };

  onActs(body, { enter: (button) => void enter(button), again: () => void load() });
  await load();
}
