/*
 * Pays rubles out in two stages. A request moves the sum from the user's account to the house
 * account `withdrawals` and adds a pending row; a decision moves it on to `outside`, or back to
 * the user, and closes the row. Sums are kopecks in the books and rows, and rubles in the records
 * that leave here. Where the money goes is stored as typed, and the method's entry in `WAYS`
 * checks it, masks it or writes it out.
 */
import { LENGTHS } from '#common/limits';
import type { WithdrawalRequest, WithdrawMethod } from '#common/records/wallet';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { tellStaff } from '../duty/counts';
import { logForStaff } from '../duty/log';
import { setting } from '../duty/settings';
import type { UserRow } from '../people/tables';
import { accountOf, book, kopecks } from './books';
import type { WithdrawalRow } from './tables';

const digits = (text: string): string => text.replace(/\D/g, '');

/** Checks the last digit of a card number (Luhn), which catches typing errors. */
function isCard(number: string): boolean {
  // Counts from the right, where the check digit stands, and doubles every second digit; a result
  // above 9 loses 9, as 8 gives 16 and then 7. For "18" that is 8 + 2 = 10, which divides by ten.
  const sum = [...number].reverse().reduce((total, digit, at) => {
    const value = Number(digit) * (at % 2 ? 2 : 1);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  // The length matters too: an empty text adds up to 0 and would pass the sum alone.
  return /^\d{16,19}$/.test(number) && sum % 10 === 0;
}

interface Way {
  name: string;
  fits: (target: string) => boolean;
  wrong: string;
  /** The short form for lists: "•• 1234". */
  masked: (target: string) => string;
  /** The full number in groups, for whoever pays it out. */
  whole: (target: string) => string;
}

/**
 * The type demands an entry for every method, but the list of accepted methods in the withdraw
 * route is written by hand and has to be extended along with it.
 */
const WAYS: Record<WithdrawMethod, Way> = {
  card: {
    name: 'Карта',
    fits: (target) => isCard(digits(target)),
    wrong: 'Проверьте номер карты',
    masked: (target) => `${digits(target).slice(0, 4)} •••• ${digits(target).slice(-4)}`,
    // The lookahead leaves no space at the end: 16 digits become four groups, and 18 digits end in
    // a group of two.
    whole: (target) => digits(target).replace(/\d{4}(?=\d)/g, '$& '),
  },
  phone: {
    name: 'Мобильная связь',
    // Eleven digits beginning with 79. A number typed with a leading 8 is refused.
    fits: (target) => /^79\d{9}$/.test(digits(target)),
    wrong: 'Проверьте номер телефона',
    // 79001234567 becomes "+7 900 •••-45-67".
    masked: (target) => `+7 ${digits(target).slice(1, 4)} •••-${digits(target).slice(7, 9)}-${digits(target).slice(9)}`,
    whole: (target) => digits(target).replace(/^7(\d{3})(\d{3})(\d\d)(\d\d)$/, '+7 $1 $2-$3-$4'),
  },
  game: {
    name: 'Vantiro Online',
    fits: (target) => target.length >= 3,
    wrong: 'Проверьте игровой ник',
    masked: (target) => target,
    whole: (target) => target,
  },
};

/**
 * The record for the user, with the masked number and 150 000 kopecks as 1500 rubles. Other
 * columns pass through the spread, so a column added to the table shows up in the answer as well.
 */
const recordOf = ({ amount, method, card, ...row }: WithdrawalRow): WithdrawalRequest => ({
  ...row,
  method,
  amount: amount / 100,
  method_name: WAYS[method].name,
  card: WAYS[method].masked(card),
});

/** The record for the staff, with the whole card number. */
export const withdrawalOf = ({ user_id, ...row }: WithdrawalRow): Omit<WithdrawalRequest, 'user'> => ({
  ...row,
  amount: row.amount / 100,
  method_name: WAYS[row.method].name,
  card: WAYS[row.method].whole(row.card),
});

/** Kopecks in a user's open requests. */
export const heldFor = ({ db }: Service, userId: number): number =>
  db.number`SELECT total(amount) FROM withdrawals WHERE user_id = ${userId} AND status = 'pending'`;

/** Takes a sum off the balance until the request is decided. */
export function holdWithdrawal(service: Service, wanted: Omit<WithdrawalRow, 'id' | 'status'>): WithdrawalRow {
  const { user_id, amount, method, created_at } = wanted;
  const sides = [
    { account: user_id, amount: -amount, kind: 'withdraw', comment: WAYS[method].name } as const,
    { account: 'withdrawals', amount, kind: 'withdraw', other_id: user_id } as const,
  ];
  // Booked before the row is added, so that a sum the balance can't cover fails without leaving a
  // request behind.
  book(service, sides, created_at);
  return service.db.add('withdrawals', { ...wanted, status: 'pending' });
}

/** Deletes card numbers when an account is closed, except those of open requests. */
const forget = ({ db }: Service, userId: number): void =>
  void db.run`UPDATE withdrawals SET card = '', holder = NULL WHERE user_id = ${userId} AND status <> 'pending'`;

/** Requests to withdraw rubles. The sum leaves the balance at once and waits for a decision. */
export function withdrawals(service: Service): void {
  const { db, events, routes, print } = service;

  routes.on('GET /api/wallet/withdrawals', ({ me }) =>
    db.all<WithdrawalRow>`SELECT * FROM withdrawals WHERE user_id = ${me.id} ORDER BY id DESC LIMIT 50`.map(recordOf),
  );

  // Open requests keep their numbers, since they may still be paid; `decide` clears those later.
  events.on('leaving', ({ id }) => forget(service, id));

  routes.keyed('POST /api/wallet/withdraw', ({ me, body }) => {
    const amount = kopecks(body.amount, 'Сумма');
    const least = setting(service, 'withdraw_min');
    // The setting is in rubles and the sum in kopecks, so a minimum of 500 is compared as 50 000.
    if (amount < least * 100) refuse(400, `Минимальная сумма — ${least.toLocaleString('ru-RU')} ₽`);
    if (setting(service, 'withdraw_verified') && !me.verified) refuse(403, 'Выводить рубли могут только подтверждённые аккаунты');
    const method = check.oneOf(body.method, ['card', 'phone', 'game'], 'Способ вывода');
    const card = check.text(body.card, 'Куда вывести', LENGTHS.card, 1);
    if (!WAYS[method].fits(card)) refuse(400, WAYS[method].wrong);
    const holder = method === 'card' ? check.text(body.holder, 'Имя владельца', LENGTHS.holder) || undefined : undefined;
    const request = holdWithdrawal(service, { user_id: me.id, amount, method, card, holder, created_at: Date.now() });
    db.afterwards(() => print(`${me.username} wants ${amount / 100} ₽ paid out: "paid ${request.id}" or "reject ${request.id} why"`));
    tellStaff(service, 'withdraw');
    return recordOf(request);
  });
}

interface Decision {
  /** Shown to the user. */
  comment?: string;
  /**
   * Goes into the staff log. Left out where no person is given, as in `recall`.
   */
  by?: UserRow;
  /**
   * Dates the booking, the row and the log entry alike, which lets the seed place decisions in the
   * past.
   */
  at?: number;
}

/** Marks a request as paid, or returns its rubles. */
export function decide(
  service: Service,
  id: number,
  status: 'paid' | 'rejected',
  { comment = '', by, at = Date.now() }: Decision = {},
): WithdrawalRequest {
  const { db, realtime } = service;
  const request = db.get('withdrawals', id) ?? refuse(404, 'Заявка не найдена');
  // A second decision would take the same sum out of `withdrawals` again.
  if (request.status !== 'pending')
    refuse(400, `По этой заявке уже есть решение: ${request.status === 'paid' ? 'выплачена' : 'отклонена'}`);
  const { user_id, amount } = request;
  const paid = status === 'paid';
  // Either line balances the one that leaves `withdrawals`: for 30 000 kopecks, -30 000 there and
  // +30 000 here.
  const to = paid
    ? ({ account: 'outside', amount, kind: 'withdraw', other_id: user_id } as const)
    : ({ account: user_id, amount, kind: 'refund', comment } as const);
  book(service, [{ account: 'withdrawals', amount: -amount, kind: 'withdraw', other_id: user_id }, to], at);
  const decided = db.change('withdrawals', request, { status, comment: comment || undefined, processed_at: at });
  // Has to follow the change of status, because `forget` skips pending rows and would leave this
  // number in place.
  if (db.get('users', user_id)?.gone) forget(service, user_id);
  realtime.send([user_id], 'notify', { kind: 'withdraw', status, amount: amount / 100, comment });
  const details = [`${(amount / 100).toLocaleString('ru-RU')} ₽`, comment];
  logForStaff(db, paid ? 'withdraw_paid' : 'withdraw_reject', { by, target_id: user_id, details, at });
  tellStaff(service, 'withdraw');
  return recordOf(decided);
}

/**
 * Cancels open withdrawals until the balance covers what the user owes. Only the staff may cause this: otherwise users could call
 * back money that is already on its way to them.
 */
export function recall(service: Service, userId: number, amount: number): void {
  // The newest requests are cancelled first, so the oldest have the best chance to stay.
  const waiting = service.db.values<number>`SELECT id FROM withdrawals WHERE user_id = ${userId} AND status = 'pending' ORDER BY id DESC`;
  // The balance is read again each time, as a rejection raises it. With 20 000 kopecks, 100 000
  // owed and requests of 50 000, 60 000 and 10 000, the first two are rejected and the third
  // stays. If the requests run out first, the balance remains below the debt.
  for (const id of waiting)
    if (accountOf(service, userId).balance < amount) decide(service, id, 'rejected', { comment: 'Деньги нужно вернуть покупателям' });
}
