import type { ReferralStats } from '../../www/app/views/settings/types';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { userByName } from '../people/names';
import { book } from '../wallet/books';

/** People bring friends, and get something for each who stays. */

interface ReferralRow {
  /** The newcomer. */
  user_id: number;
  invited_by: number;
  /** How many messages they have written to others, as far as it matters. */
  written: number;
}

declare module '../base/database' {
  interface Tables {
    referrals: ReferralRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE referrals (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     invited_by INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     written INTEGER NOT NULL
   );
   CREATE INDEX referrals_by_inviter ON referrals (invited_by);`,
];

/** Rubles. */
const REWARD = 50;
/** Messages after which a newcomer counts as one who stays. */
const NEED = 20;

function start(service: Service): void {
  const { db, events, routes } = service;

  events.on('signed up', ({ user, ref }) => {
    const by = ref && userByName(db, ref);
    if (by && !by.is_bot) db.add('referrals', { user_id: user.id, invited_by: by.id, written: 0 });
  });

  events.on('posted', ({ chat, message }) => {
    const referral = !chat.saved && message.type !== 'system' && db.get('referrals', message.sender_id);
    if (!referral || referral.written >= NEED) return;
    const { written } = db.change('referrals', referral, { written: referral.written + 1 });
    if (written < NEED) return;
    const { invited_by, user_id } = referral;
    book(service, [
      { account: 'sales', amount: -REWARD * 100, kind: 'referral', other_id: invited_by },
      { account: invited_by, amount: REWARD * 100, kind: 'referral', other_id: user_id },
    ]);
  });

  routes.on('GET /api/referrals', ({ me }): ReferralStats => {
    const invited = db.number`SELECT count(*) FROM referrals WHERE invited_by = ${me.id}`;
    const active = db.number`SELECT count(*) FROM referrals WHERE invited_by = ${me.id} AND written >= ${NEED}`;
    return { invited, active, earned: active * REWARD, reward: REWARD, need: NEED };
  });
}

export default { needs: ['auth', 'wallet'], steps, start } satisfies Area;
