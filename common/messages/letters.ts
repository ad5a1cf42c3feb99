const letters = (text: string): string => text.replace(/[*_~`|>[\]\s]/g, '');

/** Whether a quote is still part of a text, ignoring markup. */
export const standsIn = (part: string, text = ''): boolean => letters(text).includes(letters(part));

export const clusters = typeof Intl.Segmenter === 'function' ? new Intl.Segmenter(undefined, { granularity: 'grapheme' }) : null;

/** The characters as a person counts them, without white space. */
export function graphemes(text: string | null | undefined): string[] {
  const solid = (text ?? '').replace(/\s/g, '');
  return clusters ? Array.from(clusters.segment(solid), (part) => part.segment) : [...solid];
}
