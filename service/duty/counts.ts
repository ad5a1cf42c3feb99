import type { StaffCounts, StaffNews } from '../../www/app/views/admin/types';
import type { Person } from '../base/guests';
import type { Service } from '../base/service';
import { beyond, serves, staffFor } from './roles';

/** What waits, as far as it is this person's to decide. */
export function countsFor({ db }: Service, me: Person): StaffCounts {
  const reports = serves(me, 'reports') && {
    reports: db.number`SELECT count(*) FROM reports WHERE status = 'open' AND ifnull(about_id, 0) NOT IN ${beyond(me)}`,
  };
  const others = serves(me, 'service') && {
    withdrawals: db.number`SELECT count(*) FROM withdrawals WHERE status = 'pending' AND user_id NOT IN ${beyond(me)}`,
    verifications: db.number`SELECT count(*) FROM verifications WHERE status = 'pending' AND user_id NOT IN ${beyond(me)}`,
    bugs: db.number`SELECT count(*) FROM bugs WHERE status = 'new'`,
  };
  return { ...reports, ...others };
}

/** Those whose it is learn that something has come or was decided. */
export function tellStaff(service: Service, kind: StaffNews): void {
  const { realtime } = service;
  for (const user of staffFor(service, kind === 'report' ? 'reports' : 'service'))
    if (realtime.online(user.id)) realtime.send([user.id], 'admin', { kind, counts: countsFor(service, user) });
}
