/*
 * Answers the request for a person's balance and history, and starts the rest of the wallet.
 * Amounts are read in kopecks and leave in rubles, and the sign of an entry becomes `incoming`
 * beside a positive amount. `start` also hands the same service to `deals`, `transfers` and
 * `withdrawals`, which add their own parts to it.
 */
import type { WalletInfo, WalletOperation } from '#common/types';
import * as check from '../base/check';
import type { Area, Service } from '../base/service';
import { sql } from '../base/sql';
import { setting } from '../duty/settings';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { accountOf } from './books';
import { commands } from './commands';
import { deals } from './deals';
import { notes, seedWallets } from './seed';
import { type EntryRow, steps } from './tables';
import { transfers } from './transfers';
import { heldFor, withdrawals } from './withdrawals';

/** Operations on one page of the history. */
const PAGE = 100;

const SIDES = { all: sql`TRUE`, in: sql`amount > 0`, out: sql`amount < 0` };

function start(service: Service): void {
  const { db, routes } = service;

  const operationOf = ({ id, kind, amount, comment, created_at, other_id }: EntryRow, me: UserRow): WalletOperation => {
    const other = db.get('users', other_id);
    return {
      id,
      kind: kind as WalletOperation['kind'],
      incoming: amount > 0,
      amount: Math.abs(amount) / 100,
      comment,
      created_at,
      other: other && faceOf(service, other, me.id),
    };
  };

  routes.on('GET /api/wallet', ({ me, query }): WalletInfo => {
    const { id, balance, tied } = accountOf(service, me.id);
    const side = SIDES[check.oneOf(query.get('only') ?? 'all', ['all', 'in', 'out'], 'Операции')];
    const after = check.number(query.get('after'), 0);
    // Time and id are compared together, in the same order as the sorting below, so entries of one
    // moment are neither skipped nor repeated between pages. Without `after` the page starts at
    // the newest entry.
    const rest = after ? sql`(created_at, id) < (SELECT created_at, id FROM entries WHERE id = ${after})` : sql`TRUE`;
    const entries = db.all<EntryRow>`
      SELECT * FROM entries WHERE account_id = ${id} AND ${side} AND ${rest} ORDER BY created_at DESC, id DESC LIMIT ${PAGE}`;
    // `next` is set for a full page only. When exactly 100 entries are left, it is still set, and
    // the page after that is empty.
    return {
      balance: balance / 100,
      tied: tied / 100,
      history: entries.map((entry) => operationOf(entry, me)),
      next: entries.length === PAGE ? entries.at(-1)?.id : undefined,
      withdraw_min: setting(service, 'withdraw_min'),
      pending_withdraw: heldFor(service, me.id) / 100,
    };
  });
  deals(service);
  transfers(service);
  withdrawals(service);
}

export default { needs: ['messages'], steps, start, commands, notes, seed: seedWallets } satisfies Area;
