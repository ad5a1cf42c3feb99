/** A number in Russian notation: "1 234,5". */
export const fmt = (n: number | string | null | undefined, digits = 2): string =>
  (Number(n) || 0).toLocaleString('ru-RU', { maximumFractionDigits: digits });

/** An amount in rubles: "1 234,5 ₽". It never breaks across lines. */
export const coins = (rubles: number | string | null | undefined): string => `${fmt(rubles)}\u00A0₽`;

/**
 * Reads a typed amount: "1 234,5 ₽". An empty text is 0, anything unclear NaN. Not `<input type="number">`: browsers drop its comma
 * there, and 300,50 becomes 30050.
 */
export function rublesOf(text: string): number {
  const plain = text.replace(/[\s₽]/g, '').replace(',', '.');
  return /^\d*\.?\d{0,2}$/.test(plain) ? Number(plain) : Number.NaN;
}
