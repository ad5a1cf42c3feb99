/** One term of the subscription that can be bought. */
export interface PremiumPlan {
  key: string;
  title: string;
  months: number;
  /** Rubles. */
  price: number;
  /** How many percent less than month by month. */
  save?: number;
}

/** A gift that can be sent. */
export interface GiftCatalogItem {
  key: string;
  name: string;
  emoji: string;
  /** Rubles. */
  price: number;
  tier?: 'common' | 'rare' | 'epic' | 'legendary' | 'limited';
  /** The size of a numbered edition, and how many are left of it. */
  limit?: number;
  left?: number;
  /** Two colours, `#rrggbb`. */
  bg?: [string, string];
}
