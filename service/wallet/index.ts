import type { WalletInfo, WalletOperation } from '../../www/app/core/types';
import type { Area, Service } from '../base/service';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { accountOf } from './books';
import { commands } from './commands';
import { notes, seedWallets } from './seed';
import { type EntryRow, steps } from './tables';
import { transfers } from './transfers';
import { heldFor, WITHDRAW_MIN, withdrawals } from './withdrawals';

/** People's rubles. Other areas move them with `book`. */

function start(service: Service): void {
  const { db, routes } = service;

  const operationOf = ({ kind, amount, comment, created_at, other_id }: EntryRow, me: UserRow): WalletOperation => {
    const other = db.get('users', other_id);
    return {
      kind: kind as WalletOperation['kind'],
      incoming: amount > 0,
      amount: Math.abs(amount) / 100,
      comment,
      created_at,
      other: other && faceOf(service, other, me.id),
    };
  };

  routes.on('GET /api/wallet', ({ me }): WalletInfo => {
    const { id, balance } = accountOf(service, me.id);
    const entries = db.all<EntryRow>`SELECT * FROM entries WHERE account_id = ${id} ORDER BY created_at DESC, id DESC LIMIT 100`;
    return {
      balance: balance / 100,
      history: entries.map((entry) => operationOf(entry, me)),
      withdraw_min: WITHDRAW_MIN,
      pending_withdraw: heldFor(service, me.id) / 100,
    };
  });
  transfers(service);
  withdrawals(service);
}

export default { needs: ['messages'], steps, start, commands, notes, seed: seedWallets } satisfies Area;
