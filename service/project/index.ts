/*
 * Serves the page of donations for the project: anyone signed in can read the summary and give,
 * and the staff records expenses and sets the goal. Handlers check the form, leave bookkeeping to
 * the ledger and answer with a fresh summary, so the client needs no second request. Sums are
 * stored in kopecks and divided by 100 on their way out.
 */
import { LENGTHS } from '#common/limits';
import type { SupportSummary } from '#common/records/wallet';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { kopecks } from '../wallet/books';
import { type DonationRow, type ExpenseRow, give, spend, steps, unspend } from './ledger';
import { seedProject } from './seed';

/** Donations for the service, and the report on how they were spent. */

const inRubles = <R extends { amount: number }>(row: R): R => ({ ...row, amount: row.amount / 100 });

function summaryFor(service: Service, me: UserRow): SupportSummary {
  const { db } = service;
  // In SQLite, total gives 0 for an empty table where sum would give NULL, so the subtraction for
  // what is left works before the first donation.
  const total = db.number`SELECT total(amount) FROM project_donations`;
  const spent = db.number`SELECT total(amount) FROM project_expenses`;
  const goal = db.get('project_goal', 1);
  const face = (id: number) => faceOf(service, db.get('users', id) as UserRow);
  // Anonymous gifts are left out before the sums are made, so a person who gave 500 openly and 250
  // anonymously stands here with 500. Equal sums are ordered by user_id to keep the list steady.
  const top = db.all<Pick<DonationRow, 'user_id' | 'amount'>>`
    SELECT user_id, sum(amount) AS amount FROM project_donations WHERE anonymous IS NOT TRUE
    GROUP BY user_id ORDER BY amount DESC, user_id LIMIT 10`;
  // Anonymous donations do appear here, with their sum and comment but without a user.
  const recent = db.all<DonationRow>`SELECT * FROM project_donations ORDER BY created_at DESC, id DESC LIMIT 10`;
  return {
    total: total / 100,
    count: db.number`SELECT count(DISTINCT user_id) FROM project_donations`,
    goal: (goal?.amount ?? 0) / 100,
    goal_title: goal?.title,
    spent: spent / 100,
    left: (total - spent) / 100,
    my: db.number`SELECT total(amount) FROM project_donations WHERE user_id = ${me.id}` / 100,
    is_admin: me.is_admin,
    spending: db.all<ExpenseRow>`SELECT * FROM project_expenses ORDER BY created_at DESC, id DESC`.map(inRubles),
    top: top.map(({ user_id, amount }) => ({ user: face(user_id), amount: amount / 100 })),
    recent: recent.map(({ user_id, amount, anonymous, comment, created_at }) => ({
      user: anonymous ? undefined : face(user_id),
      amount: amount / 100,
      comment,
      created_at,
    })),
  };
}

/** The time of a date from a form. Today becomes the current time, so that new entries stay in order. */
function dayOf(value: unknown): number {
  // The pattern comes first because Date.parse also takes other formats.
  const at = typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value) ? Date.parse(value) : Number.NaN;
  if (Number.isNaN(at)) refuse(400, 'Дата: выберите день');
  // A bare date is parsed as midnight UTC, and twelve hours move it to noon: 2024-03-05 becomes
  // 12:00 UTC of that day. A moment still ahead is cut to the current time, so no entry lies in
  // the future.
  return Math.min(at + 12 * 3_600_000, Date.now());
}

function start(service: Service): void {
  const { db, routes } = service;
  const staffOnly = ({ is_admin }: UserRow) => is_admin || refuse(403, 'Это могут только сотрудники сервиса');

  routes.on('GET /api/support', ({ me }) => summaryFor(service, me));

  routes.keyed('POST /api/support', ({ me, body }) => {
    const amount = kopecks(body.amount, 'Сумма');
    const comment = check.text(body.comment, 'Пожелание', LENGTHS.payment) || undefined;
    // Anything but a literal true leaves the donation public.
    give(service, { user_id: me.id, amount, comment, anonymous: body.anonymous === true, created_at: Date.now() });
    return summaryFor(service, me);
  });

  routes.keyed('POST /api/support/spend', ({ me, body }) => {
    staffOnly(me);
    const title = check.text(body.title, 'На что', LENGTHS.goal, 1);
    const description = check.text(body.description, 'Подробности', LENGTHS.goalAbout) || undefined;
    spend(service, { title, description, amount: kopecks(body.amount, 'Сумма', 100_000_000), created_at: dayOf(body.date) });
    return summaryFor(service, me);
  });

  routes.on('DELETE /api/support/spend/:id', ({ me, id }) => {
    staffOnly(me);
    // The row is read before it is removed, because its amount is needed to book the money back. A
    // repeated request finds no row and stops with 404, so the sum can't return twice.
    unspend(service, db.get('project_expenses', id) ?? refuse(404, 'Такой записи уже нет'));
    return summaryFor(service, me);
  });

  routes.on('POST /api/support/goal', ({ me, body }) => {
    staffOnly(me);
    const title = check.text(body.title, 'Название цели', LENGTHS.goal);
    // The fixed id makes each new goal replace the former one. An empty sum is stored as 0 without
    // passing through kopecks.
    db.put('project_goal', { id: 1, title, amount: body.goal ? kopecks(body.goal, 'Сумма цели', 100_000_000) : 0 });
    return summaryFor(service, me);
  });
}

export default { needs: ['staff', 'wallet'], steps, start, seed: seedProject } satisfies Area;
