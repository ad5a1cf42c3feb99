/*
 * Joins number formats, fonts and fills into one list of styles. Cells refer to a style by its
 * position, and styles refer to fonts and fills in the same way, so no list may drop or reorder
 * entries, even those with nothing to show.
 */
import type { Cell } from '../../book';
import { elements } from './xml';

/** The parts of a cell's style that are shown here. */
export type Style = Pick<Cell, 'b' | 'bg' | 'format'>;

/** Formats that files name only by a number. Most formats of plain numbers aren't needed. */
const BUILT_IN: Record<number, string> = {
  1: '0',
  9: '0%',
  10: '0.00%',
  14: 'dd.mm.yyyy',
  15: 'd-mmm-yy',
  16: 'd-mmm',
  17: 'mmm-yy',
  18: 'h:mm AM/PM',
  19: 'h:mm:ss AM/PM',
  20: 'h:mm',
  21: 'h:mm:ss',
  22: 'dd.mm.yyyy h:mm',
  45: 'mm:ss',
  46: '[h]:mm:ss',
  47: 'mm:ss',
  49: '@',
};

/** The styles of a workbook, by number. */
export function readStyles(tree: Document): Style[] {
  // The search goes to any depth, so it starts from these lists: fonts, fills and xf elements
  // elsewhere in the tree would shift the positions.
  const [fonts] = elements(tree, 'fonts');
  const [fills] = elements(tree, 'fills');
  const [formats] = elements(tree, 'cellXfs');
  const bold = elements(fonts, 'font').map(isBold);
  const colours = elements(fills, 'fill').map(fillColour);
  const custom = new Map(elements(tree, 'numFmt').map((format) => [format.getAttribute('numFmtId'), format.getAttribute('formatCode')]));
  return elements(formats, 'xf').map((format) => {
    const number = format.getAttribute('numFmtId');
    // A format written out in the file wins over the built-in one of the same number.
    const code = custom.get(number) ?? BUILT_IN[Number(number)];
    return {
      format: code && !/^general$/i.test(code) ? code : undefined,
      b: bold[Number(format.getAttribute('fontId'))] ? 1 : undefined,
      bg: colours[Number(format.getAttribute('fillId'))],
    };
  });
}

function isBold(font: Element): boolean {
  const [mark] = elements(font, 'b');
  // The element alone means bold, unless its value is 0 or false.
  return !!mark && !/^(0|false)$/.test(mark.getAttribute('val') ?? '');
}

function fillColour(fill: Element): string | undefined {
  const colour = elements(fill, 'fgColor')[0]?.getAttribute('rgb') ?? '';
  // The first two of the eight digits are the opacity and are dropped: FFFFCC00 becomes #FFCC00.
  // White counts as no fill.
  return /^[\da-f]{8}$/i.test(colour) && !/ffffff$/i.test(colour) ? `#${colour.slice(2)}` : undefined;
}
