import type { PremiumPlan } from '../types';

export interface PremiumInfo {
  plans: PremiumPlan[];
  /** Whether the user is a subscriber, and until when. */
  active: boolean;
  until?: number;
  /** Rubles in the user's wallet. */
  balance: number;
}

declare module '../types' {
  interface ServerFrames {
    /** The user's subscription has begun, was extended or is over. */
    premium: { until: number };
  }
}
