const DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

/** Reads a number with a decimal point. Undefined for other texts, and for numbers that are too large. */
export function readNumber(text: string): number | undefined {
  if (!DECIMAL.test(text)) return undefined;
  const number = Number(text);
  return Number.isFinite(number) ? number : undefined;
}

/** Whether a number keeps all digits of a text. Other programs keep fifteen, and a card number has sixteen. */
export const keepsDigits = (text: string): boolean => !/^\d{16,}$/.test(text.replace(/^[+-]?0*/, ''));
