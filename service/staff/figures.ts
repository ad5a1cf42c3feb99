import type { AdminCharts, AdminStats } from '#common/records/admin';
import * as check from '../base/check';
import { beginOf, DAY, dayIn, dayOf } from '../base/days';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { countsFor } from '../duty/counts';
import { serves } from '../duty/roles';
import type { UserRow } from '../people/tables';

/** Figures for the staff. Days are those of Moscow, money is in rubles. */

const PEOPLE = sql`is_bot IS NOT TRUE AND gone IS NOT TRUE`;

export function figures(service: Service): void {
  const { db, realtime, routes } = service;

  const allOf = (me: UserRow): AdminStats => {
    const today = beginOf(dayOf());
    const earned = (since: number) =>
      db.number`SELECT total(amount) FROM entries WHERE kind = 'earn' AND amount > 0 AND created_at >= ${since}` / 100;
    const withdrawn = (status: string) => db.number`SELECT total(amount) FROM withdrawals WHERE status = ${status}` / 100;
    return {
      ...countsFor(service, me),
      users: db.number`SELECT count(*) FROM users WHERE ${PEOPLE}`,
      users_today: db.number`SELECT count(*) FROM users WHERE ${PEOPLE} AND created_at >= ${today}`,
      online: realtime.connected().length,
      messages_today: db.number`SELECT count(*) FROM messages WHERE created_at >= ${today} AND type <> 'system'`,
      premium: db.number`SELECT count(*) FROM premium WHERE until > ${Date.now()}`,
      verified: db.number`SELECT count(*) FROM users WHERE ${PEOPLE} AND verified`,
      balances: db.number`SELECT total(balance) FROM accounts WHERE user_id IS NOT NULL` / 100,
      earned_today: earned(today),
      earned_total: earned(0),
      withdraw_pending_sum: withdrawn('pending'),
      withdraw_paid_sum: withdrawn('paid'),
      community_id: db.number`SELECT id FROM chats WHERE username = 'vantiro_chat'` || undefined,
    };
  };

  routes.on('GET /api/admin/stats', ({ me }) => (serves(me, 'service') ? allOf(me) : countsFor(service, me)));

  routes.on('GET /api/admin/charts', ({ query }): AdminCharts => {
    const length = check.number(query.get('days'), 30, 365) || 30;
    const last = dayOf();
    const first = last - length + 1;
    const since = beginOf(first);
    const days = Array.from({ length }, (_, at) => first + at);
    const series = (rows: Sql): number[] => {
      const known = new Map(db.all<{ day: number; n: number }>`${rows}`.map(({ day, n }) => [day, n]));
      return days.map((day) => known.get(day) ?? 0);
    };
    const day = (column: Sql) => sql`${dayIn(column)} AS day`;
    const created = day(sql`created_at`);
    return {
      labels: days.map((one) => new Date(one * DAY).toLocaleDateString('ru-RU', { day: 'numeric', month: 'short', timeZone: 'UTC' })),
      users: series(sql`SELECT ${created}, count(*) AS n FROM users WHERE ${PEOPLE} AND created_at >= ${since} GROUP BY 1`),
      active: series(sql`
        SELECT ${day(sql`messages.created_at`)}, count(DISTINCT sender_id) AS n FROM messages
        JOIN users ON users.id = sender_id AND is_bot IS NOT TRUE WHERE messages.created_at >= ${since} AND type <> 'system' GROUP BY 1`),
      messages: series(sql`SELECT ${created}, count(*) AS n FROM messages WHERE created_at >= ${since} AND type <> 'system' GROUP BY 1`),
      earned: series(sql`
        SELECT ${created}, sum(amount) / 100.0 AS n FROM entries WHERE kind = 'earn' AND amount > 0 AND created_at >= ${since} GROUP BY 1`),
      withdrawals: series(sql`
        SELECT ${day(sql`processed_at`)}, sum(amount) / 100.0 AS n FROM withdrawals WHERE status = 'paid' AND processed_at >= ${since} GROUP BY 1`),
      premium: series(sql`
        SELECT ${created}, sum(amount) / 100.0 AS n FROM entries
        WHERE kind = 'premium' AND account_id = (SELECT id FROM accounts WHERE name = 'sales') AND created_at >= ${since} GROUP BY 1`),
    };
  });
}
