import { coins } from '#common/money';
import type { OperationKind } from '#common/types';
import { asWork } from '../base/context';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logForStaff } from '../duty/log';
import { setting } from '../duty/settings';
import type { UserRow } from '../people/tables';
import type { AccountRow, House } from './tables';

/** One side of an operation. */
export interface Side {
  /** A person by their id, or an account of the service. */
  account: number | House;
  /** Kopecks: above nothing what comes in, below it what goes out. */
  amount: number;
  kind: OperationKind;
  other_id?: number;
  comment?: string;
  /** So many of these kopecks can only be spent. Else those leave first, and stay so with the person who gets them. */
  tied?: number;
}

/** There is no till here: everybody begins with a thousand rubles. */
const BEGINNING = 100_000;

/** The kopecks of an amount in rubles, as it arrives in a request. */
export function kopecks(rubles: unknown, what: string, most = 1_000_000): number {
  const found = typeof rubles === 'number' ? Math.round(rubles * 100) : 0;
  if (!(found >= 100)) refuse(400, `${what}: минимум 1 ₽`);
  if (found > most * 100) refuse(400, `${what}: не больше ${most.toLocaleString('ru-RU')} ₽`);
  return found;
}

/** Refuses an order whose price has risen since whoever orders has seen it. */
export function samePrice(seen: unknown, price: number): void {
  if (typeof seen === 'number' && price > seen) refuse(409, 'Цена изменилась. Посмотрите её и попробуйте ещё раз');
}

/** Refuses a deal whose terms have become worse since whoever agreed to them has seen them: a higher fee, fewer days. */
export function sameTerms(worse: boolean): void {
  if (worse) refuse(409, 'Условия изменились. Посмотрите их и попробуйте ещё раз');
}

/** Somebody's account, or one of the service. It is opened on first use. */
export function accountOf(service: Service, owner: number | House, opened = Date.now()): AccountRow {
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

/** The rubles that somebody has got for something. */
export const incomeOf = (service: Service, userId: number, kind: OperationKind, since = 0): number =>
  service.db.number`
    SELECT total(amount) FROM entries
    WHERE account_id = ${accountOf(service, userId).id} AND kind = ${kind} AND created_at >= ${since}` / 100;

/** Kopecks that the service gives somebody, or takes from them when below nothing. */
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

/** The percent that the service keeps of a sale: never more than the seller was told when offering it. */
export const feeOf = (service: Service, name: 'pack_fee' | 'content_fee', told?: number | null): number =>
  Math.min(setting(service, name), told ?? 100);

/**
 * Writes an operation into the books, within the transaction of whoever asks: what leaves some accounts arrives at others,
 * to the kopeck. Refuses when somebody has too little. Gives those of the kopecks that can only be spent and went to no person.
 */
export function book(service: Service, sides: Side[], created_at = Date.now()): number {
  const { db, realtime } = service;
  if (sides.reduce((sum, { amount }) => sum + amount, 0) !== 0) throw new Error('An operation has to add up to nothing');
  const moving = sides.filter(({ amount }) => amount);
  // An account that is opened now has an operation of its own, before this one.
  for (const { account } of moving) accountOf(service, account, created_at);
  const operation = db.number`SELECT operation FROM entries ORDER BY id DESC LIMIT 1` + 1;
  // Whoever is kept out can't use what people send or pay them. What goes back is theirs.
  const paid = moving.some(({ account, amount, kind }) => typeof account === 'number' && amount < 0 && kind !== 'refund');
  if (paid && moving.some(({ account, amount }) => typeof account === 'number' && amount > 0 && db.get('account_bans', account)))
    refuse(403, 'Получатель заблокирован: рубли к нему не дойдут');
  let passing = 0;
  // What leaves is known before it arrives.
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
