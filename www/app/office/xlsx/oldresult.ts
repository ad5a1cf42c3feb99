import { isUnknown, type Scalar } from '../formula';

const SIGN = 'last result: ';

/**
 * An outdated result that only other programs can compute again. They would trust it in a value element, so it is kept in a comment, which
 * only we read. `days` is subtracted from dates in files that count from 1904.
 */
export function oldResult(result: Scalar, days: number): string {
  if (isUnknown(result)) return '';
  // Two hyphens would end the comment.
  const text = JSON.stringify(typeof result === 'number' ? result - days : result).replaceAll('--', '-\\u002d');
  return `<!--${SIGN}${text}-->`;
}

export function readOldResult(comment: string, days: number): number | string | undefined {
  if (!comment.startsWith(SIGN)) return undefined;
  try {
    const result: unknown = JSON.parse(comment.slice(SIGN.length));
    if (typeof result === 'number') return result + days;
    return typeof result === 'boolean' ? String(result).toUpperCase() : typeof result === 'string' ? result : undefined;
  } catch {
    return undefined;
  }
}
