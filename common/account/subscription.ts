export interface Plan {
  months: number;
  title: string;
  /** Rubles for the whole term. */
  total: number;
  /** Discount in percent. */
  less: number;
}

const TERMS = [
  [1, 'Месяц', 0],
  [3, '3 месяца', 10],
  [12, 'Год', 20],
] as const;

/** The terms of a paid channel, with prices based on one month. */
export const plansOf = (price: number): Plan[] =>
  TERMS.map(([months, title, less]) => ({ months, title, less, total: Math.round(price * months * (100 - less)) / 100 }));
