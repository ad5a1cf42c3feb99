/** Libraries, forms and scripts may send numbers as texts, and texts as numbers. */

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '');

export const numberOf = (value: unknown): number => Number(textOf(value) || Number.NaN);

/** An optional number. */
export const anyNumber = (value: unknown): number | undefined =>
  value === undefined || value === null || value === '' ? undefined : numberOf(value);
