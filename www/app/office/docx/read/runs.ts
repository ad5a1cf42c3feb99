/*
 * Turns the runs, links and tracked changes of a paragraph into inline markup, and single parts of
 * a run into plain text. `inlineHtml` walks the contents in order and hands each element to the
 * function for runs, links or what stands between them; links call it again for their own
 * contents. A run collects the markup of its pieces first and is then wrapped in styles, tags and
 * the insertion mark. Page breaks stay a single character throughout, so that `wrap` can close and
 * reopen elements around them.
 */
import { isSafeLink } from '../links';
import { escapeHtml, hexColour, PAGE_BREAK, styleAttribute, TAB, wrap } from './markup';
import { pictureHtml } from './pictures';
import { authorOf, placeholderHtml, placeholderText } from './placeholders';
import type { Source } from './source';
import { attribute, child, contents, property, relationId, toggle } from './xml';

/** Stands for a picture in plain text. */
export const PICTURE = '\ufffc';

const HIGHLIGHTS: Record<string, string> = {
  yellow: '#fff59d',
  green: '#a5d6a7',
  cyan: '#80deea',
  magenta: '#f48fb1',
  blue: '#90caf9',
  red: '#ef9a9a',
  darkBlue: '#5c6bc0',
  darkCyan: '#4db6ac',
  darkGreen: '#66bb6a',
  darkMagenta: '#ab47bc',
  darkRed: '#e57373',
  darkYellow: '#fbc02d',
  lightGray: '#e0e0e0',
  darkGray: '#9e9e9e',
  black: '#000',
};

/** The text of a paragraph or link, with its formatting. */
export function inlineHtml(parent: Element, source: Source): string {
  let html = '';
  for (const element of contents(parent)) {
    if (element.localName === 'r') html += runHtml(element, source);
    else if (element.localName === 'hyperlink') html += linkHtml(element, source);
    else html += besideHtml(element, source);
  }
  return html;
}

function linkHtml(link: Element, source: Source): string {
  // A link without a known relationship leads to a place in the document: the anchor `part2` gives
  // `#part2`.
  const address = source.targets.get(relationId(link, 'id') ?? '') ?? `#${attribute(link, 'anchor') ?? ''}`;
  // The address is checked before it is escaped. A refused link keeps its text but leads to `#`.
  const href = escapeHtml(isSafeLink(address) ? address : '#');
  return wrap(inlineHtml(link, source), `<a href="${href}">`, '</a>');
}

/** Whether a run is hidden. It must stay hidden: people hide what others mustn't read. */
function isHidden(run: Element, { styles }: Source): boolean {
  const format = child(run, 'rPr');
  // The run's own setting wins over its style: `vanish` with the value 0 shows text that the style
  // would hide.
  return child(format, 'vanish') ? toggle(format, 'vanish') : !!styles.get(property(format, 'rStyle') ?? '')?.hidden;
}

/** The placeholders of deletions and formulas, which stand between runs. */
function besideHtml(element: Element, source: Source): string {
  if (element.localName === 'oMathPara') return [...contents(element)].map((inner) => besideHtml(inner, source)).join('');
  return /^(?:del|moveFrom|oMath)$/.test(element.localName) ? placeholderHtml(element, source) : '';
}

/** The text that a part of a paragraph shows. A picture is a single character. */
export function textOfPart(part: Element, run: Element, source: Source): string {
  if (isHidden(run, source)) return '';
  // Plain text isn't escaped. Line breaks within it become spaces, so `\n` in the result stands
  // for a `br` or `cr`.
  if (part.localName === 't') return part.textContent!.replaceAll('\n', ' ');
  if (part.localName === 'AlternateContent') return [...contents(part)].map((inner) => textOfPart(inner, run, source)).join('');
  // One part gives at most one break, picture or placeholder, so replacing once is enough. A span
  // with the mark `k3x9ab-sym4` becomes the placeholder sign followed by `sym4`.
  return (pieceHtml(part, source) || besideHtml(part, source))
    .replace('<br>', '\n')
    .replace(/<img.*/s, PICTURE)
    .replace(/<span.* data-for="\w+-(\w+)".*/s, (_, name) => placeholderText(name));
}

function runHtml(run: Element, source: Source): string {
  if (isHidden(run, source)) return '';
  let html = '';
  for (const element of contents(run)) html += pieceHtml(element, source);
  if (!html) return '';
  const format = child(run, 'rPr');
  // People align signatures with spaces, which browsers would collapse.
  const blanks = /\u00a0| {2}/.test(run.textContent!) && 'white-space:pre-wrap';
  const style = styleAttribute([...(format ? runStyles(format) : []), blanks]);
  if (style) html = wrap(html, `<span${style}>`, '</span>');
  // Each tag goes around the previous ones: a bold superscript 2 becomes `<sup><b>2</b></sup>`,
  // with any style span inside both.
  for (const tag of format ? runTags(format) : []) html = wrap(html, `<${tag}>`, `</${tag}>`);
  // Including `p` stops the search at the run's own paragraph. Otherwise text in a text box would
  // count as inserted whenever the drawing around it was.
  const insertion = run.closest('ins, moveTo, p');
  return insertion && insertion.localName !== 'p' ? wrap(html, `<span role="insertion"${authorOf(insertion)}>`, '</span>') : html;
}

function pieceHtml(piece: Element, source: Source): string {
  switch (piece.localName) {
    case 't':
      // In runs with `pre-wrap`, a line break left in the text would show as a new line.
      return escapeHtml(piece.textContent!.replaceAll('\n', ' '));
    case 'tab':
      return TAB;
    case 'br':
      return attribute(piece, 'type') === 'page' ? PAGE_BREAK : '<br>';
    case 'cr':
      return '<br>';
    case 'noBreakHyphen':
      return '\u2011';
    case 'softHyphen':
      return '\u00ad';
    case 'drawing':
    case 'pict':
      // A picture that can't be shown gives "", and the placeholder takes over.
      return pictureHtml(piece, source.pictures) || placeholderHtml(piece, source);
    case 'object':
    case 'sym':
    case 'footnoteReference':
    case 'endnoteReference':
      return placeholderHtml(piece, source);
    default:
      return '';
  }
}

function runStyles(format: Element): (string | false | undefined)[] {
  const colour = hexColour(property(format, 'color'));
  // Sizes are in half points: 21 gives 10.5pt. Without a size this is NaN, and no style is
  // written.
  const size = Number(property(format, 'sz')) / 2;
  const highlight = property(format, 'highlight');
  // A highlight takes precedence over shading, even `none`, which isn't in the table and so leaves
  // the run without a background.
  const background = highlight === undefined ? hexColour(attribute(child(format, 'shd'), 'fill')) : HIGHLIGHTS[highlight];
  const fonts = child(format, 'rFonts');
  // Characters that could end the quoted name would let the file add styles of its own, such as pictures from the network.
  const font = (attribute(fonts, 'ascii') ?? attribute(fonts, 'hAnsi'))?.replace(/['\\\p{Cc}]/gu, '');
  // The font name is in single quotes because the attribute itself uses double ones.
  return [
    colour && `color:${colour}`,
    size > 0 && `font-size:${size}pt`,
    background && `background:${background}`,
    font && `font-family:'${escapeHtml(font)}'`,
  ];
}

/** From the innermost to the outermost. */
function* runTags(format: Element): Generator<string> {
  if (toggle(format, 'b')) yield 'b';
  if (toggle(format, 'i')) yield 'i';
  // The value names a kind of line, not on or off, so `toggle` doesn't fit. Without a value, the
  // text is underlined.
  if (child(format, 'u') && property(format, 'u') !== 'none') yield 'u';
  if (toggle(format, 'strike') || toggle(format, 'dstrike')) yield 's';
  const position = property(format, 'vertAlign');
  if (position === 'superscript') yield 'sup';
  if (position === 'subscript') yield 'sub';
}
