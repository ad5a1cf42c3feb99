import type { PayoutRequest, VerificationRequest } from '../../www/app/views/admin/types';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { decide as decideBadge, type VerificationRow } from '../verification/requests';
import { accountOf } from '../wallet/books';
import type { WithdrawalRow } from '../wallet/tables';
import { decide as decidePayout, payoutOf } from '../wallet/withdrawals';
import { faceAt } from './faces';
import { onDuty } from './roles';

const PAGE = 50;

/** A page of what people have asked for: who waits longest comes first, of what is decided the newest. `after` is the last one before it. */
export function pageOf(query: URLSearchParams, statuses: readonly string[]): Sql {
  const status = check.oneOf(query.get('status') ?? statuses[0], statuses, 'Статус');
  const after = check.number(query.get('after'), 0);
  return status === statuses[0]
    ? sql`status = ${status} AND id > ${after} ORDER BY id LIMIT ${PAGE}`
    : sql`status = ${status} AND id < ${after || Number.MAX_SAFE_INTEGER} ORDER BY id DESC LIMIT ${PAGE}`;
}

/** Administrators pay out what people want of their rubles, and look at the pictures of those who want the badge. */
export function requests(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/admin/withdrawals', ({ me, query }): PayoutRequest[] => {
    onDuty(me, 'service');
    const found = db.all<WithdrawalRow>`SELECT * FROM withdrawals WHERE ${pageOf(query, ['pending', 'paid', 'rejected'])}`;
    return found.map((row) => {
      const face = faceAt(service, row.user_id);
      const { id, balance } = accountOf(service, row.user_id);
      const earned = db.number`SELECT total(amount) FROM entries WHERE account_id = ${id} AND kind = 'earn'` / 100;
      return { ...payoutOf(row), user: face && { ...face, balance: balance / 100, earned } };
    });
  });

  routes.on('POST /api/admin/withdrawals/:id', ({ me, id, body }) => {
    onDuty(me, 'service');
    const paid = check.oneOf(body.action, ['paid', 'reject'], 'Решение') === 'paid';
    const comment = paid ? '' : check.text(body.comment, 'Причина', 200);
    decidePayout(service, id, paid ? 'paid' : 'rejected', { comment, by: me });
  });

  routes.on('GET /api/admin/verifications', ({ me, query }): VerificationRequest[] => {
    onDuty(me, 'service');
    const found = db.all<VerificationRow>`SELECT * FROM verifications WHERE ${pageOf(query, ['pending', 'approved', 'rejected'])}`;
    return found.map(({ user_id, ...request }) => ({ ...request, user: faceAt(service, user_id) }) as VerificationRequest);
  });

  routes.on('POST /api/admin/verifications/:id', ({ me, id, body }) => {
    onDuty(me, 'service');
    const approved = check.oneOf(body.action, ['approve', 'reject'], 'Решение') === 'approve';
    decideBadge(service, id, approved, { reason: approved ? '' : check.text(body.reason, 'Причина', 200, 1), by: me });
  });
}
