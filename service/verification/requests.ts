import { randomInt } from 'node:crypto';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { Step } from '../base/steps';
import { tellStaff } from '../duty/counts';
import { logForStaff } from '../duty/log';
import { tellOthers } from '../people/presence';
import type { UserRow } from '../people/tables';

/** A request for the badge. Without `status`, it isn't sent yet and only has its code. */
export interface VerificationRow {
  id: number;
  user_id: number;
  /** The code that they write by hand and hold into the picture. */
  code: string;
  status?: 'pending' | 'approved' | 'rejected';
  reason?: string | null;
  first_name?: string;
  last_name?: string;
  birth_date?: string | null;
  photo?: string;
  created_at?: number;
}

declare module '../base/database' {
  interface Tables {
    verifications: VerificationRow;
  }
}

const FIELDS = 'user_id, code, status, reason, first_name, last_name, birth_date, photo, created_at';

export const steps: Step[] = [
  `CREATE TABLE verifications (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     code TEXT NOT NULL,
     status TEXT,
     reason TEXT,
     first_name TEXT,
     last_name TEXT,
     birth_date TEXT,
     photo TEXT,
     created_at INTEGER
   );`,
  // From now on, all requests are kept, not only the last one of each person.
  `ALTER TABLE verifications RENAME TO last_verifications;
   CREATE TABLE verifications (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     code TEXT NOT NULL,
     status TEXT,
     reason TEXT,
     first_name TEXT,
     last_name TEXT,
     birth_date TEXT,
     photo TEXT,
     created_at INTEGER
   );
   INSERT INTO verifications (${FIELDS}) SELECT ${FIELDS} FROM last_verifications;
   DROP TABLE last_verifications;
   CREATE INDEX verifications_by_user ON verifications (user_id, id);
   CREATE INDEX verifications_by_status ON verifications (status, id);`,
  'UPDATE uploads SET hidden = 1 WHERE id IN (SELECT substr(photo, 10) FROM verifications)',
];

/** The person's open request, or a new one that isn't sent yet. */
export function openRequest({ db }: Service, user_id: number): VerificationRow {
  const last = db.one<VerificationRow>`SELECT * FROM verifications WHERE user_id = ${user_id} ORDER BY id DESC LIMIT 1`;
  if (last && (!last.status || last.status === 'pending')) return last;
  return db.add('verifications', { user_id, code: `VQ-${randomInt(1000, 10_000)}` });
}

/** Gives somebody the badge or takes it away. */
export function setBadge(service: Service, user: UserRow, verified: boolean): void {
  tellOthers(service, service.db.change('users', user, { verified }));
  service.realtime.send([user.id], 'me:refresh', {});
}

/** Accepts or rejects a request, and tells the person. */
export function decide(service: Service, id: number, approved: boolean, { reason = '', by }: { reason?: string; by?: UserRow } = {}): void {
  const { db, realtime } = service;
  const request = db.get('verifications', id);
  if (!request?.status) refuse(404, 'Заявка не найдена');
  if (request.status !== 'pending')
    refuse(409, `По этой заявке уже есть решение: ${request.status === 'approved' ? 'одобрена' : 'отклонена'}`);
  const { user_id } = request;
  const status = approved ? 'approved' : 'rejected';
  db.change('verifications', request, { status, reason });
  if (approved) setBadge(service, db.get('users', user_id) as UserRow, true);
  realtime.send([user_id], 'notify', { kind: 'verify', status, reason });
  if (!approved) realtime.send([user_id], 'me:refresh', {});
  logForStaff(db, approved ? 'verify_approve' : 'verify_reject', { by, target_id: user_id, details: [reason] });
  tellStaff(service, 'verify');
}
