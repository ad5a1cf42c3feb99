const letters = (text: string): string => text.replace(/[*_~`|>[\]\s]/g, '');

/** Whether a part that was picked from a text still stands in it, whatever the markup. */
export const standsIn = (part: string, text = ''): boolean => letters(text).includes(letters(part));

export const clusters = typeof Intl.Segmenter === 'function' ? new Intl.Segmenter(undefined, { granularity: 'grapheme' }) : null;

/** The characters as a person sees them, blanks left out. */
export function graphemes(text: string | null | undefined): string[] {
  const solid = (text ?? '').replace(/\s/g, '');
  return clusters ? Array.from(clusters.segment(solid), (part) => part.segment) : [...solid];
}
