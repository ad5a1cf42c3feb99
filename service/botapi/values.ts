/** Libraries, forms and scripts say numbers as texts, and texts as numbers. Whatever else they say is neither. */

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '');

export const numberOf = (value: unknown): number => Number(textOf(value) || Number.NaN);

/** A number that may be left out. */
export const anyNumber = (value: unknown): number | undefined =>
  value === undefined || value === null || value === '' ? undefined : numberOf(value);
