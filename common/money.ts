/** An amount in digits as Russians write it: "1 234,5". */
export const fmt = (n: number | string | null | undefined, digits = 2): string =>
  (Number(n) || 0).toLocaleString('ru-RU', { maximumFractionDigits: digits });

/** Rubles with their kopecks: "1 234,5 ₽". Nothing in it breaks across lines. */
export const coins = (rubles: number | string | null | undefined): string => `${fmt(rubles)}\u00A0₽`;

/**
 * The rubles that somebody has typed or pasted: "1 234,5 ₽". Nothing typed is 0; what could mean another sum is NaN.
 * Number fields of browsers can't be asked: they drop the comma, and 300,50 becomes 30050.
 */
export function rublesOf(text: string): number {
  const plain = text.replace(/[\s₽]/g, '').replace(',', '.');
  return /^\d*\.?\d{0,2}$/.test(plain) ? Number(plain) : Number.NaN;
}
