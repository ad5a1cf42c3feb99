/** Stands for a page break until its paragraph is finished. XML texts can't contain this character. */
export const PAGE_BREAK = '\f';

export const pageRule = (mark: string): string => `<hr class="pb"${mark}>`;

export const TAB = '\u2003';

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

export const escapeHtml = (text: string): string => text.replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);

/** Wraps a text in an element, but not the page breaks in it. */
export const wrap = (html: string, start: string, end: string): string => html.replace(/[^\f]+/g, (part) => start + part + end);

export const styleAttribute = (styles: (string | false | undefined)[]): string => {
  const kept = styles.filter(Boolean);
  return kept.length ? ` style="${kept.join(';')}"` : '';
};

export const hexColour = (value: string | undefined): string | undefined => (/^[\da-f]{6}$/i.test(value ?? '') ? `#${value}` : undefined);
