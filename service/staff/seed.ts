/*
 * Fills a fresh service with staff accounts, withdrawals, badge requests, reports and a bug, so
 * that the panel has something to show. People, the flea market chat and the quoted message are
 * looked up, not created here, so whatever seeds them has to run first. Times are counted back
 * from the seed's own `now`.
 */
import { grantAccess } from '../auth/seed';
import type { Seed } from '../base/seed';
import { roleFields } from '../duty/roles';
import { report } from '../moderation/reports';
import { holdWithdrawal } from '../wallet/withdrawals';

/**
 * Milliseconds, the unit of created_at.
 */
const HOUR = 3_600_000;

/** The first staff, with open requests. */
export function seedStaff(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  for (const [name, role] of [
    ['ilya', 'owner'],
    ['sonya', 'moderator'],
    ['timur', 'support'],
  ] as const)
    db.change('users', seed.user(name), roleFields(role));
  grantAccess(seed, 'sonya');
  grantAccess(seed, 'timur');

  // Takes rubles and stores hundredths: 1200 becomes 120 000. The age is in hours before `now`.
  const withdrawal = (name: string, rubles: number, hours: number) => ({
    user_id: seed.user(name).id,
    amount: rubles * 100,
    created_at: now - hours * HOUR,
  });
  // The three calls go from the oldest to the newest, 26, 5 and 1 hours ago, so that numbers and
  // times rise together.
  holdWithdrawal(service, { ...withdrawal('lena', 1200, 26), method: 'card', card: '2200 4810 0000 1235', holder: 'ELENA ORLOVA' });
  holdWithdrawal(service, { ...withdrawal('dina', 300, 5), method: 'phone', card: '+7 900 000-00-14' });
  holdWithdrawal(service, { ...withdrawal('oksana', 450, 1), method: 'game', card: 'borsch-the-cat' });

  // The number chooses both the photo and the age: 1 means 7 hours ago, 2 means 14. Hence the call
  // with 2 comes first.
  const badge = (name: string, number: 1 | 2, code: string, first_name: string, last_name: string, birth_date: string) =>
    db.add('verifications', {
      user_id: seed.user(name).id,
      code,
      first_name,
      last_name,
      birth_date,
      status: 'pending',
      created_at: now - number * 7 * HOUR,
      photo: seed.upload(`staff/seed/selfie-${number}.jpg`, 'image/jpeg'),
    });
  badge('konstantin_p', 2, 'VQ-7350', 'Константин', 'Преображенский', '1992-03-27');
  badge('vera_zh', 1, 'VQ-4821', 'Вера', 'Жданова', '1997-01-01');

  // Finds a message by its opening words. Changing that text where the message is seeded leaves
  // this without a result.
  const said = (words: string) => db.number`SELECT id FROM messages WHERE text LIKE ${`${words}%`}`;
  const flea = db.number`SELECT id FROM chats WHERE username = 'north_flea'`;
  report(service, seed.user('timur'), {
    kind: 'message',
    target_id: said('Дрель, в рабочем'),
    reason: 'spam',
    comment: 'Эта дрель уже везде',
  });
  report(service, seed.user('dina'), {
    kind: 'user',
    target_id: seed.user('oksana').id,
    reason: 'fake',
    comment: 'За неё точно пишет кот',
  });
  report(service, seed.user('pavel'), { kind: 'chat', target_id: flea, reason: 'other', comment: 'Пишут не по делу' });

  db.add('bugs', {
    user_id: seed.user('marina').id,
    status: 'new',
    images: [],
    app_version: '0.1.0',
    created_at: now - 3 * HOUR,
    text: 'В поезде сообщения уходят по два раза, если связь пропала ровно в момент отправки.',
    device: 'Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 Chrome/131.0 Mobile Safari/537.36',
  });
}
