/*
 * Joins the parts of the premium area into one definition with its database steps, start and seed.
 */
import type { Area } from '../base/service';
import { buying } from './buying';
import { looks } from './looks';
import { prices } from './prices';
import { seedPremium } from './seed';
import { steps, terms } from './term';

export { grantPremium, planOffer, plansOf } from './term';

/** The subscription and the looks that come with it. */
export default {
  needs: ['messages', 'wallet', 'uploads'],
  steps,
  start(service) {
    // Goes before looks, whose listeners read the premium flag set here.
    terms(service);
    buying(service);
    prices(service);
    looks(service);
  },
  seed: seedPremium,
} satisfies Area;
