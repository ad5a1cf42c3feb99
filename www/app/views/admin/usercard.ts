/*
 * Loads an account for the admin panel, shows it on a full sheet and runs the actions tapped
 * there. userCard fetches the user, content turns the data into markup, and the data-act of a
 * button picks a function in acts. run counts the actions under way, and changed marks the card as
 * stale. When the count is back at 0, renew closes a stale card and calls userCard again, so the
 * data is loaded anew instead of being patched. The module-wide begin lets only the latest request
 * open a card.
 */
import { ago, pluralForm } from '#common/format';
import { LENGTHS } from '#common/limits';
import { coins, fmt, rublesOf } from '#common/money';
import { own } from '#common/own';
import type { AdminUserCard, UserAddresses } from '#common/records/admin';
import { pay } from '#components/pay';
import { ApiError, api } from '#core/api';
import { after, latest } from '#core/async';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';
import { isMe } from '#core/state';
import { type Act, busy, onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg, modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { vb } from '#kit/names';
import { openOverlay } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { switchRow } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { askReason } from './ask';
import type { Tab } from './tab';
import { KIND } from './tables';
import { writtenDay } from './who';

/**
 * Uses the viewer's time zone, so a moment near midnight may show as different dates to two
 * admins.
 */
const day = (time: number): string => new Date(time).toLocaleDateString('ru-RU');

/**
 * The act must be a key of acts in userCard, since data-act is all that ties a button to its
 * function.
 */
const action = (act: string, name: IconName, label: string, tone = ''): Html =>
  html`<button type="button" class="action ${tone}" data-act="${act}">${icon(name)}<span class="grow">${label}</span></button>`;

function content(user: AdminUserCard): Html {
  const { id, username, created_at, birth_date, banned, ban_reason, premium, premium_until, verified, is_admin, above, history } = user;
  const figures: [value: string | number, name: string][] = [
    [coins(user.balance), 'баланс'],
    [coins(user.earned), 'заработал'],
    [coins(user.withdrawn), 'выведено'],
    [fmt(user.messages), pluralForm(user.messages, 'сообщение', 'сообщения', 'сообщений')],
    [user.sessions, pluralForm(user.sessions, 'устройство', 'устройства', 'устройств')],
    [premium ? day(premium_until) : '—', 'Premium до'],
  ];
  // Parts written as a condition && html vanish when the condition is false. With above set, the
  // profile button is the only one left, and a note says who decides. An admin who isn't above
  // gets balance, Premium, badge and profile, plus unban if banned, but no ban, purge or address
  // actions. emoji_status has to follow the spread to override the user's own value. A kind that
  // KIND doesn't hold is shown as it is.
  return html`
    <div class="adm-user">
      ${avatar(user, 64, { online: !!user.online })}
      <span class="grow">
        <span class="line"><b class="name">${user.name}</b>${vb({ ...user, emoji_status: undefined })}</span>
        <small>@${username} · ID ${id}</small>
        <small>${created_at && `С нами с ${day(created_at)}`}${birth_date && `${created_at ? ' · ' : ''}д.р. ${writtenDay(birth_date)}`}</small>
      </span>
    </div>
    ${banned && html`<div class="adm-ban">${icon('lock', 20)}<span>Заблокирован${ban_reason && `: ${ban_reason}`}</span></div>`}
    <div class="adm-sum">${figures.map(([value, name]) => html`<span><b>${value}</b>${name}</span>`)}</div>
    <div class="actions">
      ${
        !above &&
        html`
          ${action('balance', 'wallet', 'Начислить или списать')}
          ${action('premium', 'crown', premium ? 'Продлить или снять Premium' : 'Выдать Premium')}
          ${action('badge', 'verified', verified ? 'Снять галочку' : 'Выдать галочку')}`
      }
      ${action('profile', 'user', 'Открыть профиль')}
      ${
        !above &&
        !is_admin &&
        html`
          ${action('addresses', 'globe', 'IP-адреса и мультиаккаунты')}
          ${action('purge', 'trash', 'Удалить все сообщения', 'danger')}
          ${action('banAddress', 'ban', 'Бан по IP', 'danger')}`
      }
      ${!above && (banned ? action('unban', 'check', 'Разблокировать', 'adm-free') : !is_admin && action('ban', 'lock', 'Заблокировать', 'danger'))}
    </div>
    ${above && html`<p class="note">${isMe({ id }) ? 'О вас' : 'Об этом сотруднике'} решает тот, кто старше по роли.</p>`}
    <h2 class="section">Последние операции</h2>
    <div class="list">${
      history.length
        ? history.map(
            ({ kind, comment, created_at, incoming, amount }) => html`
              <div class="item">
                <span class="grow">${own(KIND, kind) ?? kind}<small>${[comment, ago(created_at)].filter(Boolean).join(' · ')}</small></span>
                <b class="value${incoming && ' adm-plus'}">${incoming ? '+' : '−'}${coins(amount)}</b>
              </div>`,
          )
        : html`<div class="item"><span class="grow">Нет операций</span></div>`
    }</div>`;
}

/** What was typed as a sum, which may be below nothing. */
export function signedRubles(text: string): number {
  // The pattern matches every string, as the last group may be empty and the s flag lets it span
  // lines; hence the `!`. A plus is dropped, while a hyphen, minus or en dash lands in the first
  // group: '−150,50' splits into '−' and '150,50', and the result is -rublesOf('150,50').
  const [, minus, sum] = /^\s*(?:\+|([-−–]))?(.*)$/s.exec(text)!;
  return minus ? -rublesOf(sum) : rublesOf(sum);
}

const typed = (dialog: HTMLElement, name: string): string => $<HTMLInputElement>(`[name="${name}"]`, dialog)!.value.trim();

/**
 * Shared by all cards: a new call makes the checks handed out earlier false, so a slow answer
 * can't open over a later request.
 */
const begin = latest();

/** All about an account, and what can be done with it. `reload` brings the list behind it up to date after a change. */
export async function userCard(id: number, tab: Tab, reload: () => void): Promise<void> {
  const current = begin();
  const path = `/api/admin/users/${id}`;
  // A step back takes back the tap alone.
  const waits = openOverlay(() => {
    // Makes current() false, so an answer that still arrives opens nothing. The request itself
    // isn't aborted here.
    begin();
    waits();
  });
  // waits runs on failure too, so the overlay doesn't outlive the request; the error still reaches
  // the caller.
  const user = await api.get<AdminUserCard>(path, { signal: tab.signal }).finally(waits);
  if (!current() || tab.signal.aborted) return;
  const { body, close, signal } = sheet({ title: 'Пользователь', full: true, body: content(user) });
  const resend = resender();
  // The path and the order are what resend gets to identify a request. The key it supplies joins
  // the body only on posting, so it isn't part of that pair.
  const send = <T>(to: string, order: object) => resend([to, order], (key) => api.post<T>(to, { ...order, key }));

  /** How many of its actions are on their way, or still ask something. */
  let running = 0;
  let stale = false;
  // The card is only marked here, because the action that made the change still counts as running;
  // run starts the renewal when it ends.
  const changed = (said: string) => {
    toast(said);
    reload();
    stale = true;
  };
  /** The card comes again with what has changed, unless the user has left it or goes on in it. */
  const renew = () => {
    // With two actions under way, the first to end finds running at 1 and stops here; the second
    // finds 0 and reloads. Otherwise the card would close under a dialog that is still open.
    if (!stale || running || signal.aborted) return;
    close();
    // Another user's card may have been opened by then.
    const wanted = begin();
    // wanted() is asked after the pause, so a card requested during it wins. Nobody awaits the new
    // call, so its errors have to be shown here.
    after(350, () => wanted() && void userCard(id, tab, reload).catch(showError), tab.signal);
  };
  const change = (button: HTMLElement, what: string, order: object, said: string) =>
    busy(button, async () => {
      await send(`${path}/${what}`, order);
      changed(said);
    });

  const acts: Record<string, (button: HTMLElement) => unknown> = {
    async balance() {
      const done = await modal<{ amount: number; comment: string }>({
        title: `Баланс: ${coins(user.balance)}`,
        // Keyboards for numbers have no minus on some phones.
        html: html`${field('amount', 'Сумма (минус — списать)')}${field('comment', 'Комментарий', { max: LENGTHS.payment })}`,
        buttons: [
          { label: 'Отмена', value: null },
          {
            label: 'Применить',
            cls: 'primary',
            // A sum of 0, or −0, gives null like the cancel button, as there is nothing to apply.
            // NaN doesn't equal 0, so it goes on to send, which refuses it.
            collect(dialog) {
              const amount = signedRubles(typed(dialog, 'amount'));
              return amount === 0 ? null : { amount, comment: typed(dialog, 'comment') };
            },
            async send(order) {
              if (Number.isNaN(order.amount)) throw new ApiError('Введите сумму, например 300 или −150,50');
              await pay(`${path}/balance`, order);
            },
          },
        ],
      });
      if (done) changed('Готово');
    },
    async premium() {
      const done = await modal<{ days: number }>({
        title: 'Premium',
        html: field('days', 'Дней (0 — снять Premium)', { value: 30, inputmode: 'numeric' }),
        buttons: [
          { label: 'Отмена', value: null },
          {
            label: 'Сохранить',
            cls: 'primary',
            collect: (dialog) => ({ days: Number(typed(dialog, 'days')) }),
            async send(order) {
              if (Number.isNaN(order.days)) throw new ApiError('Введите число дней');
              await pay(`${path}/premium`, order);
            },
          },
        ],
      });
      if (done) changed(done.days > 0 ? `Premium +${done.days} дн.` : 'Premium снят');
    },
    badge: (button) => change(button, 'verify', { verified: !user.verified }, 'Сохранено'),
    profile() {
      close();
      // For one's own profile the event has to wait until the pages are closed, so open is handed
      // over, not called.
      const open = () => bus.emit('open:user', id);
      // The user's own profile is a tab, which lies beneath all pages.
      if (isMe({ id })) closeAllPages(open);
      else open();
    },
    addresses: (button) =>
      busy(button, async () => {
        const { ips, same_ip_users } = await api.get<UserAddresses>(`${path}/ip`, { signal: tab.signal });
        const others = same_ip_users.map(({ username, name, banned }) => `@${username} (${name})${banned ? ' — бан' : ''}`);
        await modal({
          title: 'IP-адреса',
          html: html`<div class="adm-ips"><b>Адреса:</b>\n${ips.join('\n') || '—'}\n\n<b>Другие аккаунты с этих адресов:</b>\n${others.join('\n') || 'нет'}</div>`,
          buttons: [{ label: 'OK', cls: 'primary' }],
        });
      }),
    async purge(button) {
      if (!(await confirmDlg('Удалить все сообщения?', `${user.name}: все сообщения во всех чатах будут удалены.`, 'Удалить', true)))
        return;
      await busy(button, async () => {
        const { messages, posts } = await send<{ messages: number; posts: number }>(`${path}/purge`, { posts: true });
        toast(`Удалено сообщений: ${fmt(messages)}, постов: ${fmt(posts)}`);
      });
    },
    async banAddress(button) {
      // Filled inside busy and read after it; it stays undefined unless the request brings a
      // value.
      let closes: UserAddresses['closes'] | undefined;
      await busy(button, async () => {
        // The parentheses are needed: a statement that starts with a brace would be read as a
        // block.
        ({ closes } = await api.get<UserAddresses>(`${path}/ip`, { signal: tab.signal }));
      });
      if (!closes || signal.aborted) return;
      const { ips, users } = closes;
      if (!ips.length) return toast('За последнюю неделю нет адресов, которые можно заблокировать');
      const reason = await askReason({
        title: 'Бан по IP',
        text: 'Будут заблокированы IP пользователя и все аккаунты с этого адреса. Новые регистрации с него будут запрещены.',
        before: html`<div class="adm-ips"><b>Адреса:</b>\n${ips.join('\n')}\n\n<b>Закроются аккаунты (${users.length}):</b>\n${
          users.map(({ username, name }) => `@${username} (${name})`).join('\n') || 'нет'
        }</div>`,
        button: 'Заблокировать',
      });
      if (reason === null) return;
      await busy(button, async () => {
        // Sends the ids of the accounts listed in the dialog, so the order names exactly those the
        // admin has seen.
        const order = { user_id: id, reason, users: users.map((user) => user.id) };
        const { ip, banned } = await send<{ ip: string; banned: number }>('/api/admin/ipbans', order);
        changed(`IP ${ip} заблокирован, аккаунтов: ${banned}`);
      });
    },
    async ban(button) {
      const order = await modal<{ reason: string; reset_balance: boolean }>({
        title: `Заблокировать: ${user.name}`,
        html: html`${field('reason', 'Причина', { max: LENGTHS.reason })}${switchRow('reset', 'Обнулить баланс', false)}`,
        buttons: [
          { label: 'Отмена', value: null },
          {
            label: 'Заблокировать',
            cls: 'danger',
            // ariaChecked is a string, so it is compared with 'true'; a plain truth test would
            // take 'false' for on.
            collect: (dialog) => ({
              reason: typed(dialog, 'reason'),
              reset_balance: $('[role="switch"]', dialog)!.ariaChecked === 'true',
            }),
          },
        ],
      });
      if (order) await change(button, 'ban', { banned: true, ...order }, 'Пользователь заблокирован');
    },
    unban: (button) => change(button, 'ban', { banned: false }, 'Разблокирован'),
  };
  const run = async (act: (button: HTMLElement) => unknown, button: HTMLElement) => {
    running++;
    try {
      await act(button);
    } finally {
      // Stands in finally because a failed action must be counted out too, or running would stay
      // above 0 and the card would never renew. The count has to drop before renew reads it.
      running--;
      renew();
    }
  };
  onActs(body, Object.fromEntries(Object.entries(acts).map(([name, act]): [string, Act] => [name, (button) => void run(act, button)])));
}
