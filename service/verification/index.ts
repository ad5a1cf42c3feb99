import { randomInt } from 'node:crypto';
import type { VerificationState } from '../../www/app/views/verify/types';
import * as check from '../base/check';
import type { Command } from '../base/commands';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { birthDate } from '../people/birth';
import { userByName } from '../people/names';
import { tellOthers } from '../people/presence';
import { uploaded } from '../uploads/files';

/** People show that they are who they say, and get a badge beside their name. */

/** Somebody's last request, or the code for their next one. */
interface VerificationRow {
  user_id: number;
  /** What they write by hand and hold into the picture. */
  code: string;
  status?: 'pending' | 'rejected' | null;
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

const steps: Step[] = [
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
];

const newCode = (): string => `VQ-${randomInt(1000, 10_000)}`;

function start(service: Service): void {
  const { db, events, routes } = service;

  const requestOf = (userId: number): VerificationRow =>
    db.get('verifications', userId) ?? db.add('verifications', { user_id: userId, code: newCode() });

  routes.on('GET /api/verify', ({ me }): VerificationState => {
    const { status, code, reason } = requestOf(me.id);
    return { status: me.verified ? 'approved' : (status ?? 'none'), code, reason: reason ?? '' };
  });

  routes.on('POST /api/verify', ({ me, body }) => {
    const request = requestOf(me.id);
    if (me.verified) refuse(409, 'Аккаунт уже подтверждён');
    if (request.status === 'pending') refuse(409, 'Заявка уже на проверке');
    const { url, file } = uploaded(service, body.photo);
    if (file.user_id !== me.id || !file.mime.startsWith('image/')) refuse(400, 'Сделайте фото с кодом');
    db.change('verifications', request, {
      first_name: check.text(body.first_name, 'Имя', 40, 1),
      last_name: check.text(body.last_name, 'Фамилия', 40, 1),
      birth_date: birthDate(body.birth_date) ?? refuse(400, 'Укажите дату рождения'),
      photo: url,
      status: 'pending',
      reason: null,
      created_at: Date.now(),
    });
  });

  // The badge vouches for a name.
  events.on('me change', ({ me, changes }) => {
    if (me.verified && changes.name !== undefined && changes.name !== me.name) changes.verified = false;
  });
  events.on('leaving', ({ id }) => void db.delete('verifications', id));
}

/** Grants a request or turns it down, and tells the person. The next one needs another code. */
function decide(service: Service, name: string, approved: boolean, reason = ''): string {
  const { db, realtime } = service;
  const user = userByName(db, name);
  const request = user && db.get('verifications', user.id);
  if (!user || request?.status !== 'pending') return 'Nobody of this name waits for the badge';
  db.change('verifications', request, { status: approved ? null : 'rejected', reason, code: newCode() });
  if (approved) tellOthers(service, db.change('users', user, { verified: true }));
  realtime.send([user.id], 'notify', { kind: 'verify', status: approved ? 'approved' : 'rejected', reason });
  realtime.send([user.id], 'me:refresh', {});
  return approved ? `${user.username} has the badge` : `${user.username} knows why not`;
}

/** Whoever runs the service looks at the pictures. */
const commands: Record<string, Command> = {
  verify: {
    usage: 'verify anya',
    about: 'gives anya the badge that she has asked for',
    run: (service, name) => decide(service, name, true),
  },
  decline: {
    usage: 'decline anya why',
    about: 'turns her request down',
    run: (service, name, ...why) => decide(service, name, false, why.join(' ')),
  },
};

export default { needs: ['auth', 'people', 'uploads'], steps, start, commands } satisfies Area;
