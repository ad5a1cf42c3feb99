/*
 * Pays a user for bringing in a friend who then really writes. Signing up with somebody's name
 * creates a row with a count of zero, each message that counts raises it, and reaching the
 * threshold marks the row as paid and books the reward. The route reads the same rows and the
 * wallet's books to show the inviter their results.
 */
import type { ReferralStats } from '#common/records/settings';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { setting } from '../duty/settings';
import { userByName } from '../people/names';
import { book, incomeOf } from '../wallet/books';

/** Rewards for invited friends. */

interface ReferralRow {
  /** The invited friend. */
  user_id: number;
  invited_by: number;
  /** Messages that they have written to others, counted until the reward. */
  written: number;
  /** The reward was paid. */
  paid?: boolean;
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
  // Before the setting existed, the reward was paid after twenty messages.
  'ALTER TABLE referrals ADD COLUMN paid BOOL; UPDATE referrals SET paid = TRUE WHERE written >= 20;',
];

function start(service: Service): void {
  const { db, events, routes } = service;

  events.on('signed up', ({ user, ref }) => {
    // A missing or unknown name simply creates no referral, and a bot can't be an inviter.
    const by = ref && userByName(db, ref);
    if (by && !by.is_bot) db.add('referrals', { user_id: user.id, invited_by: by.id, written: 0 });
  });

  events.on('posted', ({ chat, message }) => {
    // Notes in a saved chat and system messages don't bring the reward closer.
    const referral = !chat.saved && message.type !== 'system' && db.get('referrals', message.sender_id);
    if (!referral || referral.paid) return;
    const written = referral.written + 1;
    const paid = written >= setting(service, 'ref_min_msgs');
    // Stored together with the count, so the next message stops at the check above and the reward
    // isn't booked twice. With a threshold of 20, the twentieth message sets it, even if the
    // reward is zero.
    db.change('referrals', referral, { written, paid });
    // Booked in hundredths: a reward of 1.5 becomes 150, taken from sales and given to the
    // inviter, so that the two entries sum to zero.
    const amount = Math.round(setting(service, 'ref_reward') * 100);
    if (!paid || !amount) return;
    const { invited_by, user_id } = referral;
    book(service, [
      { account: 'sales', amount: -amount, kind: 'referral', other_id: invited_by },
      { account: invited_by, amount, kind: 'referral', other_id: user_id },
    ]);
  });

  routes.on('GET /api/referrals', ({ me }): ReferralStats => {
    const invited = db.number`SELECT count(*) FROM referrals WHERE invited_by = ${me.id}`;
    // Rows without a value in paid, such as those of friends who haven't written yet, aren't
    // counted.
    const active = db.number`SELECT count(*) FROM referrals WHERE invited_by = ${me.id} AND paid`;
    const earned = incomeOf(service, me.id, 'referral');
    return { invited, active, earned, reward: setting(service, 'ref_reward'), need: setting(service, 'ref_min_msgs') };
  });
}

export default { needs: ['auth', 'wallet'], steps, start } satisfies Area;
