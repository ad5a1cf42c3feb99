import { isUnknown, type Scalar } from '../formula';

const SIGN = 'last result: ';

/**
 * A result that no longer holds, and that only other programs can compute anew. They believe every result in a file, so it stands in a
 * comment, which only we read. A file may
 * count its days from 1904: `days` is how many lie between that and the usual beginning.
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
