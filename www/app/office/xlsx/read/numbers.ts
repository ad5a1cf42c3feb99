const DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

/** The number that a text with a decimal point spells, if it spells one that fits. */
export function readNumber(text: string): number | undefined {
  if (!DECIMAL.test(text)) return undefined;
  const number = Number(text);
  return Number.isFinite(number) ? number : undefined;
}

/** Whether a whole number comes back digit for digit. One of an account, with twenty digits, would not. */
export const keepsDigits = (text: string, number: number): boolean =>
  !/^[+-]?\d+$/.test(text) || String(Math.abs(number)) === text.replace(/^[+-]?0*(?=\d)/, '');
