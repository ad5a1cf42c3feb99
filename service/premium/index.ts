import type { PremiumPlan } from '../../www/app/core/types';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';

/** The subscription, and who has one. */

interface PremiumRow {
  user_id: number;
  until: number;
}

declare module '../base/database' {
  interface Tables {
    premium: PremiumRow;
  }
}

const steps: Step[] = ['CREATE TABLE premium (user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE, until INTEGER NOT NULL);'];

export const PLANS: PremiumPlan[] = [
  { key: 'm1', title: '1 месяц', months: 1, price: 199 },
  { key: 'm3', title: '3 месяца', months: 3, price: 499, save: 16 },
  { key: 'm12', title: '1 год', months: 12, price: 1590, save: 33 },
];

const untilOf = ({ db }: Service, userId: number): number => {
  const until = db.get('premium', userId)?.until ?? 0;
  return until > Date.now() ? until : 0;
};

/** Adds months to what somebody has. */
export function grantPremium(service: Service, user_id: number, months: number): void {
  const end = new Date(untilOf(service, user_id) || Date.now());
  end.setMonth(end.getMonth() + months);
  service.db.put('premium', { user_id, until: +end });
  service.realtime.send([user_id], 'me:refresh', {});
}

function start(service: Service): void {
  const { events, routes } = service;
  events.on('face record', ({ record, user }) => {
    if (untilOf(service, user.id)) record.premium = true;
  });
  events.on('me record', ({ record, user }) => {
    record.premium_until = untilOf(service, user.id) || null;
  });
  routes.on('GET /api/premium', ({ me }) => {
    const until = untilOf(service, me.id);
    return { plans: PLANS, active: !!until, until: until || undefined };
  });
}

export default { needs: ['people'], steps, start } satisfies Area;
