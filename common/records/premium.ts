import type { PremiumPlan } from '../types';

export interface PremiumInfo {
  plans: PremiumPlan[];
  /** Whether the user is a subscriber now, and until when. */
  active: boolean;
  until?: number;
  /** Rubles in the user's wallet. */
  balance: number;
}

declare module '../types' {
  interface ServerFrames {
    /** The user's subscription is new, longer, or over. */
    premium: { until: number };
  }
}
