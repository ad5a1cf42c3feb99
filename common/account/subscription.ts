export interface Plan {
  months: number;
  title: string;
  /** Rubles for the whole time. */
  total: number;
  /** Percent less than month by month. */
  less: number;
}

const TERMS = [
  [1, 'Месяц', 0],
  [3, '3 месяца', 10],
  [12, 'Год', 20],
] as const;

/** What the terms of a paid channel cost, from its price for a month. The service counts in the same way. */
export const plansOf = (price: number): Plan[] =>
  TERMS.map(([months, title, less]) => ({ months, title, less, total: Math.round(price * months * (100 - less)) / 100 }));
