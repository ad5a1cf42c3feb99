/*
 * Lets administrators list and decide withdrawals and badge requests, and look at the photo that
 * came with a badge request. Lists and the photo leave out the people whom peopleAbove yields for
 * the one who asks. The decisions themselves are made by the wallet and verification areas; the
 * routes here check the input and translate the chosen action.
 */
import { join } from 'node:path';
import { LENGTHS } from '#common/limits';
import type { VerificationRequest, WithdrawalRequest } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { sendFile } from '../base/web';
import { pageOf } from '../duty/pages';
import { peopleAbove } from '../duty/roles';
import { faceAt } from '../people/faces';
import { uploadFolder } from '../uploads/files';
import { decide as decideBadge, type VerificationRow } from '../verification/requests';
import { accountOf, incomeOf } from '../wallet/books';
import type { WithdrawalRow } from '../wallet/tables';
import { decide as decideWithdrawal, withdrawalOf } from '../wallet/withdrawals';

/** Requests of administrators to decide withdrawals and verifications. */
export function requests(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/admin/withdrawals', ({ me, query }): WithdrawalRequest[] => {
    // The exclusion is part of the query, so hidden requests don't take up places on a page.
    const found = db.all<WithdrawalRow>`SELECT * FROM withdrawals WHERE user_id NOT IN ${peopleAbove(me)} AND ${pageOf(query, ['pending', 'paid', 'rejected'])}`;
    return found.map((row) => {
      const face = faceAt(service, row.user_id);
      const { balance } = accountOf(service, row.user_id);
      const earned = incomeOf(service, row.user_id, 'earn');
      return {
        ...withdrawalOf(row),
        user: face && { ...face, balance: balance / 100, earned, banned: !!db.get('account_bans', row.user_id) },
      };
    });
  });

  routes.on('POST /api/admin/withdrawals/:id', ({ me, id, body }) => {
    const paid = check.oneOf(body.action, ['paid', 'reject'], 'Решение') === 'paid';
    // A comment sent along with a payment is dropped; it is checked and passed on only for a
    // rejection.
    const comment = paid ? '' : check.text(body.comment, 'Причина', LENGTHS.reason);
    decideWithdrawal(service, id, paid ? 'paid' : 'rejected', { comment, by: me });
  });

  routes.on('GET /api/admin/verifications', ({ me, query }): VerificationRequest[] => {
    const found = db.all<VerificationRow>`SELECT * FROM verifications WHERE user_id NOT IN ${peopleAbove(me)} AND ${pageOf(query, ['pending', 'approved', 'rejected'])}`;
    return found.map(({ user_id, ...request }) => ({ ...request, user: faceAt(service, user_id) }) as VerificationRequest);
  });

  routes.async('GET /api/admin/verifications/:id/photo', async ({ me, id, request, response }) => {
    const found = db.one<VerificationRow>`SELECT * FROM verifications WHERE id = ${id} AND user_id NOT IN ${peopleAbove(me)}`;
    // Cutting off the 9 characters of "/uploads/" turns the stored address into the upload's id:
    // "/uploads/a.jpg" gives "a.jpg". The path on disk is then built from the id of the row found,
    // not from the request.
    const file = db.get('uploads', found?.photo?.slice('/uploads/'.length)) ?? refuse(404, 'Фото нет');
    // With no-store, the browser keeps no copy of the photo after it was shown.
    await sendFile({ request, response }, join(uploadFolder(service), file.id), { 'Content-Type': file.mime, 'Cache-Control': 'no-store' });
  });

  routes.on('POST /api/admin/verifications/:id', ({ me, id, body }) => {
    const approved = check.oneOf(body.action, ['approve', 'reject'], 'Решение') === 'approve';
    decideBadge(service, id, approved, { reason: approved ? '' : check.text(body.reason, 'Причина', LENGTHS.reason, 1), by: me });
  });
}
