/*
 * Shows administrators the current and default prices, and merges their changes into the saved
 * settings.
 */
import type { PlanPrice, PremiumPrices } from '#common/records/admin';
import { merged } from '../base/merged';
import type { Service } from '../base/service';
import { changeSettings, normally, setting } from '../duty/settings';
import { PLANS } from './term';

/** Requests of administrators to change the prices. */
export function prices(service: Service): void {
  const { routes } = service;
  // Starts from PLANS and not plansOf, so terms off sale are listed too. Settings are read on each
  // call, so the answer to a change already contains it.
  const now = (): PremiumPrices => {
    const terms = setting(service, 'plans');
    return {
      plans: PLANS.map((plan): PlanPrice => ({ ...plan, ...terms[plan.key] })),
      defaults: Object.fromEntries(PLANS.map(({ key, title }) => [key, { title, price: normally('plans')[key].price }])),
    };
  };

  routes.on('GET /api/admin/premium-prices', () => now());
  routes.on('POST /api/admin/premium-prices', ({ me, body }) => {
    changeSettings(service, me, 'prices', { plans: merged(body, setting(service, 'plans')) });
    return now();
  });
}
