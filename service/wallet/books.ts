import { coins } from '#common/money';
import type { OperationKind } from '#common/types';
import { asWork } from '../base/context';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logForStaff } from '../duty/log';
import { setting } from '../duty/settings';
import type { UserRow } from '../people/tables';
import type { AccountRow, HouseAccount } from './tables';

/** One account's part in an operation. */
export interface Side {
  /** A user's id, or an account of the service. */
  account: number | HouseAccount;
  /** Kopecks: positive comes in, negative goes out. */
  amount: number;
  kind: OperationKind;
  other_id?: number;
  comment?: string;
  /**
   * How many of these kopecks are tied: they can be spent, not withdrawn. Without it, tied ones are spent first, and stay tied with
   * the next person.
   */
  tied?: number;
}

/** Kopecks that every account begins with, as nobody can pay in real money here. */
const BEGINNING = 100_000;

/** Turns an amount in rubles from a request into kopecks. */
export function kopecks(rubles: unknown, what: string, most = 1_000_000): number {
  const found = typeof rubles === 'number' ? Math.round(rubles * 100) : 0;
  if (!(found >= 100)) refuse(400, `${what}: минимум 1 ₽`);
  if (found > most * 100) refuse(400, `${what}: не больше ${most.toLocaleString('ru-RU')} ₽`);
  return found;
}

/** Refuses an order if the price has risen since the buyer has seen it. */
export function samePrice(seen: unknown, price: number): void {
  if (typeof seen === 'number' && price > seen) refuse(409, 'Цена изменилась. Посмотрите её и попробуйте ещё раз');
}

/** Refuses a deal if its terms have become worse since they were shown, as by a higher fee or fewer days. */
export function sameTerms(worse: boolean): void {
  if (worse) refuse(409, 'Условия изменились. Посмотрите их и попробуйте ещё раз');
}

/** The account of a user or of the service, opened on first use. */
export function accountOf(service: Service, owner: number | HouseAccount, opened = Date.now()): AccountRow {
  const { db } = service;
  if (typeof owner === 'string')
    return (
      db.one<AccountRow>`SELECT * FROM accounts WHERE name = ${owner}` ??
      asWork(() => db.add('accounts', { name: owner, balance: 0, tied: 0 }))
    );
  const known = db.one<AccountRow>`SELECT * FROM accounts WHERE user_id = ${owner}`;
  if (known) return known;
  return asWork(() =>
    db.transaction(() => {
      const { id } = db.add('accounts', { user_id: owner, balance: 0, tied: 0 });
      const sides: Side[] = [
        { account: 'outside', amount: -BEGINNING, kind: 'topup' },
        { account: owner, amount: BEGINNING, kind: 'topup', comment: 'Стартовый баланс', tied: BEGINNING },
      ];
      book(service, sides, opened);
      return db.get('accounts', id) as AccountRow;
    }),
  );
}

/** A user's income of one kind, in rubles. */
export const incomeOf = (service: Service, userId: number, kind: OperationKind, since = 0): number =>
  service.db.number`
    SELECT total(amount) FROM entries
    WHERE account_id = ${accountOf(service, userId).id} AND kind = ${kind} AND created_at >= ${since}` / 100;

/** Adds kopecks to a user's balance, or takes them off if the amount is negative. */
export function adjust(service: Service, user_id: number, amount: number, comment = '', by?: UserRow): void {
  const sides: Side[] = [
    { account: 'outside', amount: -amount, kind: 'admin', other_id: user_id },
    { account: user_id, amount, kind: 'admin', comment: comment || undefined },
  ];
  book(service, sides);
  if (amount > 0) service.realtime.send([user_id], 'notify', { kind: 'topup', amount: amount / 100 });
  const details = [`${(Math.abs(amount) / 100).toLocaleString('ru-RU')} ₽`, comment];
  logForStaff(service.db, amount > 0 ? 'balance_add' : 'balance_sub', { by, target_id: user_id, details });
}

/** The service's share of a sale in percent: never more than the seller was told. */
export const feeOf = (service: Service, name: 'pack_fee' | 'content_fee', told?: number | null): number =>
  Math.min(setting(service, name), told ?? 100);

/**
 * Books an operation within the current transaction. Its sides must add up to zero. Refuses when a balance is too low. Returns how
 * many of the kopecks are tied and went to no person.
 */
export function book(service: Service, sides: Side[], created_at = Date.now()): number {
  const { db, realtime } = service;
  if (sides.reduce((sum, { amount }) => sum + amount, 0) !== 0) throw new Error('An operation has to add up to nothing');
  const moving = sides.filter(({ amount }) => amount);
  // Opening an account is an operation of its own, which comes first.
  for (const { account } of moving) accountOf(service, account, created_at);
  const operation = db.number`SELECT operation FROM entries ORDER BY id DESC LIMIT 1` + 1;
  // Banned people can't use money, so nobody pays them. Refunds still reach them.
  const paid = moving.some(({ account, amount, kind }) => typeof account === 'number' && amount < 0 && kind !== 'refund');
  if (paid && moving.some(({ account, amount }) => typeof account === 'number' && amount > 0 && db.get('account_bans', account)))
    refuse(403, 'Получатель заблокирован: рубли к нему не дойдут');
  let passing = 0;
  // Outgoing sides first: they decide how many of the incoming kopecks are tied.
  for (const { account: owner, amount, tied: told, ...entry } of moving.toSorted((a, b) => a.amount - b.amount)) {
    const account = accountOf(service, owner);
    const balance = account.balance + amount;
    db.add('entries', { ...entry, operation, account_id: account.id, amount, created_at });
    if (!account.user_id) {
      db.change('accounts', account, { balance });
      continue;
    }
    if (balance < 0) refuse(402, 'Недостаточно рублей на балансе', { code: 'short_of_money' });
    const usual = amount > 0 ? Math.min(passing, amount) : entry.kind === 'withdraw' ? 0 : -Math.min(account.tied, -amount);
    const change = told === undefined ? usual : Math.sign(amount) * Math.min(told, Math.abs(amount));
    const tied = account.tied + change;
    if (tied > balance) refuse(402, `Стартовые рубли можно только потратить: вывести нельзя ${coins(tied / 100)}`);
    passing -= change;
    db.change('accounts', account, { balance, tied });
    realtime.send([account.user_id], 'wallet', { balance: balance / 100 });
  }
  return passing;
}
