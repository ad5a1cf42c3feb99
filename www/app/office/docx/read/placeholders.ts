/*
 * Builds the spans that stand on the sheet for deletions, notes, signs, formulas, objects and
 * drawings. `placeholderHtml` picks a builder by the element's name, and each builder ends in
 * `html`, which adds the `data-for` mark that leads back to the element in the file. An empty
 * result means that nothing is shown in its place. Notes, pictures and marks are looked up in the
 * source, which must be read beforehand.
 */
import { markOf } from './marks';
import { escapeHtml } from './markup';
import { isTooLarge } from './pictures';
import type { Source } from './source';
import { attribute, descendants } from './xml';

/** Stands for a placeholder in plain text. The name of the element follows. */
export const PLACEHOLDER_SIGN = '\ufffa';

export const placeholderText = (name: string): string => PLACEHOLDER_SIGN + name;

/** Characters of the Wingdings font that are common in forms. */
const SIGNS: Record<string, string> = { F0FE: '☑', F0FD: '☒', F0A8: '☐', F06F: '☐', F0FC: '✓', F0FB: '✗', F0A7: '▪', F0D8: '➢', F0E0: '→' };

const EMU_PER_PIXEL = 9525;

/** A placeholder that names what the sheet can't show. Empty for drawings with a text box, as its text is shown. */
export function placeholderHtml(element: Element, source: Source): string {
  switch (element.localName) {
    case 'del':
    case 'moveFrom':
      return deletionHtml(element, source);
    case 'footnoteReference':
    case 'endnoteReference':
      return noteHtml(element, source);
    case 'sym': {
      // The code is compared in capitals, so `f0fe` gives ☑ too. A code that isn't in the table
      // gets the grey word instead.
      const sign = SIGNS[attribute(element, 'char')?.toUpperCase() ?? ''];
      return placeHtml(element, source, sign ?? 'знак', sign ? '' : 'grey');
    }
    case 'oMath':
      return placeHtml(element, source, `Формула: ${textOf(element, 't')}`, 'grey');
    case 'object':
      return placeHtml(element, source, 'Объект другой программы', 'grey');
    default:
      return drawingHtml(element, source);
  }
}

const textOf = (element: Element, name: string): string =>
  descendants(element, name)
    .map((one) => one.textContent)
    .join('');

/**
 * The span has no content of its own: its words are in attributes, so they don't mix with the
 * editable text.
 */
const html = (element: Element, source: Source, attributes: string): string =>
  `<span contenteditable="false"${attributes}${markOf(element, source, 'for')}></span>`;

function placeHtml(element: Element, source: Source, text: string, look: string, size = ''): string {
  const words = escapeHtml(text);
  return html(element, source, ` role="img" aria-label="${words}" data-text="${words}"${look && ` class="${look}"`}${size}`);
}

/** The title of a tracked change: its author. */
export const authorOf = (change: Element): string => ` title="${escapeHtml(attribute(change, 'author') ?? '')}"`;

function deletionHtml(change: Element, source: Source): string {
  // Deleted runs keep their text in `delText`, while text that was moved away stays in `t`. A
  // change without text, such as a deleted picture, gets no placeholder.
  const text = textOf(change, 'delText') || textOf(change, 't');
  return text && html(change, source, ` role="deletion" data-text="${escapeHtml(text)}"${authorOf(change)}`);
}

function noteHtml(reference: Element, source: Source): string {
  // `footnoteReference` with id 2 gives the key `footnote 2`, the form in which `readNotes` stores
  // the texts.
  const kind = reference.localName.slice(0, -'Reference'.length);
  const text = escapeHtml(source.notes.get(`${kind} ${attribute(reference, 'id')}`) ?? '');
  return html(reference, source, ` class="${kind}" role="note" title="${text}" aria-label="Сноска: ${text}"`);
}

const DRAWN: Record<string, string> = { chart: 'Диаграмма', diagram: 'Схема', picture: 'Рисунок' };

function drawingHtml(drawing: Element, source: Source): string {
  if (descendants(drawing, 'txbxContent').length) return '';
  // The last part of the address names the content, such as `chart`. Old-style pictures have no
  // `graphicData` and are recognised by `imagedata` below.
  const kind = descendants(drawing, 'graphicData')[0]?.getAttribute('uri')?.split('/').at(-1) ?? '';
  const what = isTooLarge(drawing, source.pictures)
    ? 'Слишком большой рисунок'
    : (DRAWN[kind] ?? (descendants(drawing, 'imagedata').length ? DRAWN.picture : ''));
  // Lines and frames get no size: some cover the whole page.
  if (!what) return placeHtml(drawing, source, 'Фигура', 'grey');
  const extent = descendants(drawing, 'extent')[0];
  // 2857500 by 1905000 gives 300 by 200 pixels. A missing side is NaN, and then neither is
  // written.
  const [width, height] = ['cx', 'cy'].map((side) => Math.round(Number(extent?.getAttribute(side)) / EMU_PER_PIXEL));
  return placeHtml(drawing, source, what, 'grey', width > 0 && height > 0 ? ` style="width:${width}px;height:${height}px"` : '');
}
