import { type Cell, type Cells, isOfDays, lookOf, meaningOf, readDay, written } from '../book';
import { formatOf } from '../formula';
import { keepsDigits, readNumber } from '../xlsx';

/** What a cell holds, as one edits it. */
export const editText = (cell: Cell | undefined): string => (cell?.f ? `=${cell.f}` : written(cell?.v ?? '', cell?.format));

/** What a cell of a sheet holds once a text has been typed into it. Its look stays, what its file had written for it goes. */
export function withText(cell: Cell | undefined, text: string, cells: Cells): Cell {
  const look = lookOf(cell);
  if (text.startsWith('=') && text.length > 1) {
    const { format } = look;
    const own = formatOf(text, cells);
    const stays = format && (own === undefined || !(isOfDays(format) || isOfDays(own)));
    return { ...look, f: text.slice(1), format: stays ? format : formatAfter(format, own ?? '') };
  }
  if (!text.trim()) return look;
  const number = readDay(text.trim()) ?? readAmount(text.trim(), look.format);
  return number ? { ...look, v: number.v, format: formatAfter(look.format, number.format) } : { ...look, v: text };
}

/** The format of a cell once something else stands in it, which has one itself or, with the empty text, is a plain number. */
function formatAfter(before: string | undefined, own: string): string | undefined {
  // An amount among money is one as well, but no day or time.
  const fits = own ? meaningOf(own) === meaningOf(before) : !isOfDays(before);
  return (fits && before) || own || undefined;
}

/** A blank stands between thousands alone: in "8 900 123 45 67" it doesn't, and "1 2" is no number, either. */
const AMOUNT = /^(-?)([₽$€]?)\s?(\d{1,3}(?:\s\d{3})+|\d+)([.,]\d+)?(e[+-]?\d+)?\s*([%₽$€]|р(?:уб)?\.?)?$/i;

/** So many digits without a blank are rather the number of a phone or a passport. In a cell that is meant for texts they stay one. */
const LONG = 10;

/**
 * "1 234,5" → 1234.5, "15%" → 0.15 and "1 000 ₽" or "1000р" → 1000, with their formats. What would lose something as a number stays a text:
 * "007", or the sixteen digits of a card.
 */
function readAmount(typed: string, before = ''): { v: number; format: string } | undefined {
  const [, minus, currency, whole = '', fraction = '', exponent = '', sign = ''] = AMOUNT.exec(typed) ?? [];
  const digits = whole.replace(/\s/g, '');
  if (!whole || /^0\d/.test(digits) || (currency && sign) || !keepsDigits(digits)) return undefined;
  if (before === '@' && whole.length >= LONG && whole === digits) return undefined;
  const v = readNumber(minus + digits + fraction.replace(',', '.') + exponent);
  if (v === undefined) return undefined;
  const places = fraction.slice(1).replace(/\d/g, '0');
  const code = (whole: string) => (places ? `${whole}.${places}` : whole);
  // Among percents, a number is one as well.
  if (sign === '%' || (!currency && !sign && before.includes('%')))
    return { v: Number((v / 100).toPrecision(15)), format: `${code('0')}%` };
  const unit = currency || sign.toLowerCase().replace(/^(р|руб)$/, '$1.');
  if (unit) return { v, format: `${code('#,##0')}\\ "${unit}"` };
  // Without a format, other programs show only eleven digits: 5.00101E+11 for the number of a taxpayer.
  return { v, format: !before && whole === digits && digits.length > 11 ? '0' : '' };
}
