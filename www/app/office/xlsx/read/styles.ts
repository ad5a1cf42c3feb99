import type { Cell } from '../../book';
import { elements, parseXml } from './xml';

/** What a cell's number of a format says about it. */
export interface Style extends Pick<Cell, 'b' | 'bg'> {
  date: boolean;
}

/** The cell formats of a workbook, in the order in which cells count them. */
export function readStyles(text: string): Style[] {
  const tree = parseXml(text);
  const [fonts] = elements(tree, 'fonts');
  const [fills] = elements(tree, 'fills');
  const [formats] = elements(tree, 'cellXfs');
  const bold = elements(fonts, 'font').map(isBold);
  const colours = elements(fills, 'fill').map(fillColour);
  const custom = new Map(
    elements(tree, 'numFmt').map((format) => [format.getAttribute('numFmtId'), format.getAttribute('formatCode') ?? '']),
  );
  return elements(formats, 'xf').map((format) => {
    const number = format.getAttribute('numFmtId');
    return {
      date: isBuiltInDate(Number(number)) || showsDate(custom.get(number) ?? ''),
      b: bold[Number(format.getAttribute('fontId'))] ? 1 : undefined,
      bg: colours[Number(format.getAttribute('fillId'))],
    };
  });
}

function isBold(font: Element): boolean {
  const [mark] = elements(font, 'b');
  return !!mark && !/^(0|false)$/.test(mark.getAttribute('val') ?? '');
}

function fillColour(fill: Element): string | undefined {
  const colour = elements(fill, 'fgColor')[0]?.getAttribute('rgb') ?? '';
  return /^[\da-f]{8}$/i.test(colour) && !/ffffff$/i.test(colour) ? `#${colour.slice(2)}` : undefined;
}

const isBuiltInDate = (format: number): boolean => format >= 14 && format <= 22;

/** A day or year in a format's code. Quoted text and colours or conditions in brackets don't count. */
const showsDate = (code: string): boolean => /[dy]/i.test(code.replace(/"[^"]*"|\[[^\]]*\]/g, ''));
