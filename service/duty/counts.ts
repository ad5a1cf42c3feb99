import type { StaffCounts, StaffNews } from '#common/records/admin';
import type { Person } from '../base/guests';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { peopleAbove, serves, staffFor } from './roles';

/**
 * A condition for the reports that a member of the staff can see. Those about people above them are left out, since they name who
 * has reported. Their own reports are decided by others, unless there is nobody else.
 */
export function judgedBy(service: Service, me: Person): Sql {
  const alone = staffFor(service, 'reports').every(({ id }) => id === me.id);
  return sql`ifnull(about_id, 0) NOT IN ${peopleAbove(me)} AND (user_id <> ${alone ? 0 : me.id} OR status <> 'open')`;
}

/** The open requests that this person can decide about. */
export function countsFor(service: Service, me: Person): StaffCounts {
  const { db } = service;
  const reports = serves(me, 'reports') && {
    reports: db.number`SELECT count(*) FROM reports WHERE status = 'open' AND ${judgedBy(service, me)}`,
  };
  const others = serves(me, 'service') && {
    withdrawals: db.number`SELECT count(*) FROM withdrawals WHERE status = 'pending' AND user_id NOT IN ${peopleAbove(me)}`,
    verifications: db.number`SELECT count(*) FROM verifications WHERE status = 'pending' AND user_id NOT IN ${peopleAbove(me)}`,
    bugs: db.number`SELECT count(*) FROM bugs WHERE status = 'new'`,
  };
  return { ...reports, ...others };
}

/** Sends news of requests to the staff responsible for them. */
export function tellStaff(service: Service, kind: StaffNews): void {
  const { realtime } = service;
  for (const user of staffFor(service, kind === 'report' ? 'reports' : 'service'))
    if (realtime.online(user.id)) realtime.send([user.id], 'admin', { kind, counts: countsFor(service, user) });
}
