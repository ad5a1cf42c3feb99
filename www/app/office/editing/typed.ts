import { type Cell, type Cells, lookOf, meaningOf, readDay, written } from '../book';
import { formatOf } from '../formula';
import { keepsDigits, readNumber } from '../xlsx';

/** What a cell holds, as one edits it. */
export const editText = (cell: Cell | undefined): string => (cell?.f ? `=${cell.f}` : written(cell?.v ?? '', cell?.format));

/** What a cell of a sheet holds once a text has been typed into it. Its look stays, what its file had written for it goes. */
export function withText(cell: Cell | undefined, text: string, cells: Cells): Cell {
  const look = lookOf(cell);
  if (text.startsWith('=') && text.length > 1) return { ...look, f: text.slice(1), format: look.format ?? formatOf(text, cells) };
  if (!text.trim()) return look;
  const { v, format } = readDay(text.trim()) ?? readAmount(text, look.format) ?? { v: text };
  // The cell's own format stays where it shows the same kind of thing: a time among days would look like a day.
  return { ...look, v, format: format && meaningOf(format) !== meaningOf(look.format) ? format : look.format };
}

const AMOUNT = /^(-?)([₽$€]?)(.*?)([%₽$€]|р(?:уб)?\.?)?$/i;

/**
 * "1 234,5" → 1234.5, "15%" → 0.15 and "1 000 ₽" or "1000р" → 1000, with their formats. What would lose something as a number stays a text:
 * "007", or the twenty digits of an account.
 */
function readAmount(typed: string, before = ''): { v: number; format?: string } | undefined {
  const [, minus, currency, digits, sign = ''] = AMOUNT.exec(typed.replace(/\s/g, '').replace(',', '.'))!;
  const text = minus + digits;
  if ((currency && sign) || !/^(?!0\d)-?\d+(?:\.\d+)?(?:e[+-]?\d+)?$/i.test(text)) return undefined;
  const v = readNumber(text);
  if (v === undefined || !keepsDigits(text, v)) return undefined;
  const places = /\.(\d+)/.exec(text)?.[1].replace(/\d/g, '0');
  const code = (whole: string) => (places ? `${whole}.${places}` : whole);
  // Among percents, a number is one as well.
  if (sign === '%' || (!currency && !sign && before.includes('%')))
    return { v: Number((v / 100).toPrecision(15)), format: `${code('0')}%` };
  const unit = currency || sign.toLowerCase().replace(/^(р|руб)$/, '$1.');
  return { v, format: unit && `${code('#,##0')}\\ "${unit}"` };
}
