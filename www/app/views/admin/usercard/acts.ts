/*
 * Carries out the actions of an admin's user card, collected in ACTS under the names its buttons
 * use. Each function gets the open UserCard and the tapped button, and reads the account from
 * card.user without altering it. Balance and Premium go out through pay from inside their dialogs,
 * while the badge, purge and bans use the card's send or change. A call to card.changed marks the
 * card as outdated, and the card reloads once no action is running.
 */
import { LENGTHS } from '#common/limits';
import { coins, fmt, rublesOf } from '#common/money';
import type { UserAddresses } from '#common/records/admin';
import { pay } from '#components/pay';
import { ApiError, api } from '#core/api';
import { bus } from '#core/bus';
import { isMe } from '#core/state';
import { busy } from '#kit/actions';
import { confirmDlg, modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { askReason } from '../ask';
import type { UserCard } from './card';

/** Reads an amount that may be negative. */
export function signedRubles(text: string): number {
  // Group one holds a minus in any of three forms, group two the rest: '+300' gives undefined and
  // '300', '–20' gives '–' and '20'.
  const [, minus, sum] = /^\s*(?:\+|([-−–]))?(.*)$/s.exec(text)!;
  // A NaN stays NaN when negated, so the check in balance works for both signs.
  return minus ? -rublesOf(sum) : rublesOf(sum);
}

/**
 * The dialog must hold a field of this name, or reading its value throws.
 */
const typed = (dialog: HTMLElement, name: string): string => $<HTMLInputElement>(`[name="${name}"]`, dialog)!.value.trim();

async function balance(card: UserCard): Promise<void> {
  const done = await modal<{ amount: number; comment: string }>({
    title: `Баланс: ${coins(card.user.balance)}`,
    // On some phones, the numeric keyboard has no minus.
    html: html`${field('amount', 'Сумма (минус — списать)')}${field('comment', 'Комментарий', { max: LENGTHS.payment })}`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Применить',
        cls: 'primary',
        collect(dialog) {
          const amount = signedRubles(typed(dialog, 'amount'));
          // Zero is turned into null, the value of the cancel button, so no order is made of it.
          return amount === 0 ? null : { amount, comment: typed(dialog, 'comment') };
        },
        async send(order) {
          // Thrown before pay, so no request leaves with a sum that isn't a number.
          if (Number.isNaN(order.amount)) throw new ApiError('Введите сумму, например 300 или −150,50');
          await pay(`${card.path}/balance`, order);
        },
      },
    ],
  });
  if (done) card.changed('Готово');
}

async function premium(card: UserCard): Promise<void> {
  const done = await modal<{ days: number }>({
    title: 'Premium',
    html: field('days', 'Дней (0 — снять Premium)', { value: 30, inputmode: 'numeric' }),
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Сохранить',
        cls: 'primary',
        // Number gives NaN for text such as '30d', which send then answers with a message.
        collect: (dialog) => ({ days: Number(typed(dialog, 'days')) }),
        async send(order) {
          if (Number.isNaN(order.days)) throw new ApiError('Введите число дней');
          await pay(`${card.path}/premium`, order);
        },
      },
    ],
  });
  if (done) card.changed(done.days > 0 ? `Premium +${done.days} дн.` : 'Premium снят');
}

/**
 * close can be taken off the card because it is a field holding the sheet's own function. As a
 * method that uses `this`, it would break here.
 */
function profile({ user: { id }, close }: UserCard): void {
  close();
  const open = () => bus.emit('open:user', id);
  // The staff member's own profile is a tab, beneath all pages.
  if (isMe({ id })) closeAllPages(open);
  else open();
}

const addressesOf = ({ path, tab }: UserCard) => api.get<UserAddresses>(`${path}/ip`, { signal: tab.signal });

/** A list of addresses, and the accounts that use them. */
const listed = (ips: readonly string[], title: string, accounts: readonly string[]): Html =>
  html`<div class="adm-ips"><b>Адреса:</b>\n${ips.join('\n') || '—'}\n\n<b>${title}:</b>\n${accounts.join('\n') || 'нет'}</div>`;

const addresses = (card: UserCard, button: HTMLElement) =>
  busy(button, async () => {
    const { ips, same_ip_users } = await addressesOf(card);
    const others = same_ip_users.map(({ username, name, banned }) => `@${username} (${name})${banned ? ' — бан' : ''}`);
    await modal({
      title: 'IP-адреса',
      html: listed(ips, 'Другие аккаунты с этих адресов', others),
      buttons: [{ label: 'OK', cls: 'primary' }],
    });
  });

async function purge(card: UserCard, button: HTMLElement): Promise<void> {
  const text = `${card.user.name}: все сообщения во всех чатах будут удалены.`;
  // The button becomes busy only after the confirmation, though the card counts the action as
  // running from the tap on.
  if (!(await confirmDlg('Удалить все сообщения?', text, 'Удалить', true))) return;
  await busy(button, async () => {
    const { messages, posts } = await card.send<{ messages: number; posts: number }>(`${card.path}/purge`, { posts: true });
    toast(`Удалено сообщений: ${fmt(messages)}, постов: ${fmt(posts)}`);
  });
}

async function banAddress(card: UserCard, button: HTMLElement): Promise<void> {
  // The result of busy is falsy when there is nothing to go on with. The card may also have been
  // closed during the request, and then the ban dialog must not appear.
  const closes = await busy(button, async () => (await addressesOf(card)).closes);
  if (!closes || card.signal.aborted) return;
  const { ips, users } = closes;
  if (!ips.length) return void toast('За последнюю неделю нет адресов, которые можно заблокировать');
  const reason = await askReason({
    title: 'Бан по IP',
    text: 'Будут заблокированы IP пользователя и все аккаунты с этого адреса. Новые регистрации с него будут запрещены.',
    before: listed(
      ips,
      `Закроются аккаунты (${users.length})`,
      users.map(({ username, name }) => `@${username} (${name})`),
    ),
    button: 'Заблокировать',
  });
  // Only null ends the action; an empty reason would go on.
  if (reason === null) return;
  await busy(button, async () => {
    // The ids come from the same list the dialog has shown, so an account that joined the address
    // since then isn't in the order.
    const order = { user_id: card.user.id, reason, users: users.map(({ id }) => id) };
    const { ip, banned } = await card.send<{ ip: string; banned: number }>('/api/admin/ipbans', order);
    card.changed(`IP ${ip} заблокирован, аккаунтов: ${banned}`);
  });
}

async function ban(card: UserCard, button: HTMLElement): Promise<void> {
  const order = await modal<{ reason: string; reset_balance: boolean }>({
    title: `Заблокировать: ${card.user.name}`,
    html: html`${field('reason', 'Причина', { max: LENGTHS.reason })}${switchRow('reset', 'Обнулить баланс', false)}`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Заблокировать',
        cls: 'danger',
        // The switch is found by its role, so the dialog relies on having just one. Its state is
        // the text 'true' or 'false', not a boolean.
        collect: (dialog) => ({ reason: typed(dialog, 'reason'), reset_balance: $('[role="switch"]', dialog)!.ariaChecked === 'true' }),
      },
    ],
  });
  // The dialog only collects the order; the request follows with the card's button busy.
  // Cancelling gives null and sends nothing.
  if (order) await card.change(button, 'ban', { banned: true, ...order }, 'Пользователь заблокирован');
}

/** The actions of the card, by their names in the markup. */
export const ACTS: Record<string, (card: UserCard, button: HTMLElement) => unknown> = {
  balance,
  premium,
  // Sends the opposite of the loaded state: an account with the badge gets verified: false. That
  // holds for the next tap because the card is reloaded after a change.
  badge: (card, button) => card.change(button, 'verify', { verified: !card.user.verified }, 'Сохранено'),
  profile,
  addresses,
  purge,
  banAddress,
  ban,
  unban: (card, button) => card.change(button, 'ban', { banned: false }, 'Разблокирован'),
};
