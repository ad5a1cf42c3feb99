import { numberAttributes } from '../places';
import { markOf } from './marks';
import { PAGE_BREAK, pageRule, styleAttribute, wrap } from './markup';
import type { ListEntry } from './numbering';
import { inlineHtml } from './runs';
import type { Source } from './source';
import { attribute, child, contents, property, toggle } from './xml';

/** The markup of a paragraph. That of a list entry isn't closed, since deeper entries belong into it. */
export interface Paragraph {
  html: string;
  entry?: ListEntry;
}

const ALIGNMENTS: Record<string, string> = { both: 'justify', center: 'center', right: 'right', end: 'right' };
const TWIPS_PER_PIXEL = 15;

/** `depthOf` returns in how many lists an entry will be. */
export function readParagraph(paragraph: Element, source: Source, depthOf: (entry: ListEntry) => number): Paragraph {
  const format = child(paragraph, 'pPr');
  const text = inlineHtml(paragraph, source);
  if (!text && isGone(format)) return { html: '' };
  const mark = markOf(paragraph, source);
  if (!text && child(child(format, 'pBdr'), 'bottom')) return { html: `<hr${mark}>` };

  const styleId = property(format, 'pStyle') ?? '';
  const style = source.styles.get(styleId) ?? { name: styleId.toLowerCase(), numbering: undefined };
  const heading = headingOf(style.name);
  const numbering = child(format, 'numPr') ?? style.numbering;
  const isStruck = isGone(format) && ![...contents(paragraph)].some(({ localName }) => /^(?:r|hyperlink)$/.test(localName));
  const entry = numbering && !isStruck ? source.numbering.read(numbering) : undefined;
  const look = styleAttribute([alignment(format), !entry && indent(format)]) + mark;
  const rule = pageRule(mark);
  if (entry && !heading)
    return { entry, html: `<li${look}${numberAttributes(entry, depthOf(entry))}>${(text || '<br>').replaceAll(PAGE_BREAK, rule)}` };

  const isQuotation = /quot|цитат/.test(style.name);
  const tag = heading && !isQuotation ? `h${heading}` : 'p';
  const [start, end] = isQuotation ? ['<blockquote>', '</blockquote>'] : ['', ''];
  const html = wrap(text || '<br>', `${start}<${tag}${look}>`, `</${tag}>${end}`);
  // If page breaks split the paragraph, only the first part has the number.
  const numbered = entry ? html.replace(`<${tag}`, `<${tag}${numberAttributes(entry, 0)}`) : html;
  return { html: numbered.replaceAll(PAGE_BREAK, rule) };
}

/** The heading level, by the name of the style, which differs between programs and languages. */
function headingOf(name: string): number | undefined {
  if (name === 'title' || name.endsWith('заголовок') || name.startsWith('название')) return 1;
  const level = Number(/(?:heading|заголовок)\s*(\d)/.exec(name)?.[1] ?? 0);
  return level ? Math.min(level, 6) : undefined;
}

const alignment = (format: Element | undefined): string | undefined => {
  const value = property(format, 'jc');
  return value && `text-align:${ALIGNMENTS[value] ?? 'left'}`;
};

function indent(format: Element | undefined): string | undefined {
  const indentation = child(format, 'ind');
  const pixels = Math.round(Number(attribute(indentation, 'left') ?? attribute(indentation, 'start')) / TWIPS_PER_PIXEL);
  return pixels ? `margin-left:${pixels}px` : undefined;
}

/** Whether a paragraph is hidden, or was deleted or moved away while changes were tracked. */
function isGone(format: Element | undefined): boolean {
  const mark = child(format, 'rPr');
  return !!(child(mark, 'del') ?? child(mark, 'moveFrom')) || toggle(mark, 'vanish');
}
