const DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

/** The number that a text with a decimal point spells, if it spells one that fits. */
export function readNumber(text: string): number | undefined {
  if (!DECIMAL.test(text)) return undefined;
  const number = Number(text);
  return Number.isFinite(number) ? number : undefined;
}

/** Whether a text of digits may become a number. Other programs keep fifteen of them, and a card has sixteen. */
export const keepsDigits = (text: string): boolean => !/^\d{16,}$/.test(text.replace(/^[+-]?0*/, ''));
