/*
 * Keeps the end of each user's subscription, extends it, and tells devices and other people when
 * it changes. A grant writes the row and sets a timer; the timer or an early end then announces
 * that it is over. Whether someone is a subscriber is worked out from the stored time on each
 * question, so it doesn't depend on the timer having run.
 */
import type { PremiumPlan } from '#common/types';
import type { Service } from '../base/service';
import type { Step } from '../base/steps';
import { setting } from '../duty/settings';
import { tellOthers } from '../people/presence';
import type { UserRow } from '../people/tables';
import { markOf, type Offer } from '../wallet/offers';

interface PremiumRow {
  user_id: number;
  /**
   * Milliseconds since 1970. The row stays after the end, with a time in the past.
   */
  until: number;
}

declare module '../base/database' {
  interface Tables {
    premium: PremiumRow;
  }
}

declare module '../people/tables' {
  interface UserRow {
    /** Videos in place of the avatar and the cover. */
    avatar_video?: string | null;
    cover_video?: string | null;
    profile_theme?: string | null;
    name_style?: string | null;
  }
}

declare module '../base/timers' {
  interface Due {
    'premium ends': { user_id: number };
  }
}

declare module '../base/service' {
  interface Happenings {
    /** A subscription has ended. */
    'premium ended': UserRow;
  }
}

/**
 * The order matters: the last step reads the table that the first one creates.
 */
export const steps: Step[] = [
  'CREATE TABLE premium (user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE, until INTEGER NOT NULL);',
  `ALTER TABLE users ADD COLUMN avatar_video TEXT;
   ALTER TABLE users ADD COLUMN cover_video TEXT;
   ALTER TABLE users ADD COLUMN profile_theme TEXT;
   ALTER TABLE users ADD COLUMN name_style TEXT;`,
  // For subscriptions from before this timer.
  "INSERT INTO timers (name, key, at, data) SELECT 'premium ends', user_id, until, json_object('user_id', user_id) FROM premium;",
];

/**
 * The keys also pick the price, badge and enabled flag of a term from the settings.
 */
export const PLANS = [
  { key: 'm1', title: '1 месяц', months: 1 },
  { key: 'm3', title: '3 месяца', months: 3 },
  { key: 'm12', title: '1 год', months: 12 },
] as const;

/**
 * Used for both the list and the purchase, so the two describe an offer in the same way.
 */
export const planOffer = ({ price, months }: Pick<PremiumPlan, 'price' | 'months'>): Offer => ({ price, what: { months } });

/** The terms that are sold, with their prices. */
export function plansOf(service: Service): PremiumPlan[] {
  const terms = setting(service, 'plans');
  return PLANS.filter(({ key }) => terms[key].enabled).map((plan) => {
    const { price, old_price, badge } = terms[plan.key];
    // Percent saved against paying by the month. With 199 for one month and 499 for three, 1 - 499
    // / 597 gives 16. One month compared with itself gives 0, which is left out.
    const save = Math.round((1 - price / (terms.m1.price * plan.months)) * 100);
    return { ...plan, price, save: save > 0 ? save : undefined, old_price, badge, mark: markOf(planOffer({ ...plan, price })) };
  });
}

/** When a subscription ends, 0 without one. */
export function premiumUntil({ db }: Service, userId: number): number {
  const until = db.get('premium', userId)?.until ?? 0;
  return until > Date.now() ? until : 0;
}

/** Sends a changed subscription to the user's devices, and the new face to others. */
function tellPremium(service: Service, user: UserRow, until: number): void {
  service.realtime.send([user.id], 'premium', { until });
  service.realtime.send([user.id], 'me:refresh', {});
  tellOthers(service, user);
}

/** Extends a subscription, and returns its new end. */
export function grantPremium(service: Service, user_id: number, months: number, days = 0): number {
  const { db, timers } = service;
  // Counts from the current end while a subscription runs, so no paid time is lost, and otherwise
  // from now.
  const end = new Date(premiumUntil(service, user_id) || Date.now());
  end.setMonth(end.getMonth() + months);
  // setDate returns the time in milliseconds, so this line is needed even when days is 0.
  const until = end.setDate(end.getDate() + days);
  db.put('premium', { user_id, until });
  timers.set('premium ends', until, { user_id }, user_id);
  tellPremium(service, db.get('users', user_id) as UserRow, until);
  return until;
}

/** Ends a subscription early. */
export function endPremium(service: Service, user: UserRow): void {
  const { db, events, timers } = service;
  // A subscription counts only while its end is later than now, so this ends it at once.
  const until = Date.now();
  db.put('premium', { user_id: user.id, until });
  // Otherwise the timer would announce the same end a second time.
  timers.cancel('premium ends', user.id);
  events.tell('premium ended', user);
  tellPremium(service, user, until);
}

export function terms(service: Service): void {
  const { db, events, timers } = service;

  timers.on('premium ends', ({ user_id }) => {
    const [user, term] = [db.get('users', user_id), db.get('premium', user_id)];
    // The user may be gone, or the subscription extended since the timer was set.
    if (!user || !term || term.until > Date.now()) return;
    events.tell('premium ended', user);
    tellPremium(service, user, term.until);
  });

  events.on('face record', ({ record, user }) => {
    // The flag is set only while the subscription runs; the listeners in looks.ts go by it.
    if (premiumUntil(service, user.id)) record.premium = true;
  });
  events.on('me record', ({ record, user }) => {
    record.premium_until = premiumUntil(service, user.id) || null;
  });
}
