import { type Cell, type Cells, isOfDays, lookOf, meaningOf, readDay, written } from '../book';
import { formatOf } from '../formula';
import { keepsDigits, readNumber } from '../xlsx';

/** The content of a cell, as the user edits it. */
export const editText = (cell: Cell | undefined): string => (cell?.f ? `=${cell.f}` : written(cell?.v ?? '', cell?.format));

/** The cell after a text was typed into it. It keeps its style, but not the spelling of its file. */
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

/** The format of a cell after something was typed into it. `own` is the format of the typed text, or "" for a plain number. */
function formatAfter(before: string | undefined, own: string): string | undefined {
  // An amount typed into a cell with money gets the format of money. In a cell with dates or times it doesn't.
  const fits = own ? meaningOf(own) === meaningOf(before) : !isOfDays(before);
  return (fits && before) || own || undefined;
}

/** Spaces may only separate thousands: "8 900 123 45 67" is no number, and neither is "1 2". */
const AMOUNT = /^(-?)([₽$€]?)\s?(\d{1,3}(?:\s\d{3})+|\d+)([.,]\d+)?(e[+-]?\d+)?\s*([%₽$€]|р(?:уб)?\.?)?$/i;

/** So many digits without a space are usually a phone or passport number. In a cell formatted as text, they stay a text. */
const LONG = 10;

/**
 * "1 234,5" → 1234.5, "15%" → 0.15 and "1 000 ₽" or "1000р" → 1000, with their formats. Texts that would lose digits as a number stay
 * texts: "007", or the sixteen digits of a card.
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
  // In a cell with percentages, "15" means 15%.
  if (sign === '%' || (!currency && !sign && before.includes('%')))
    return { v: Number((v / 100).toPrecision(15)), format: `${code('0')}%` };
  const unit = currency || sign.toLowerCase().replace(/^(р|руб)$/, '$1.');
  if (unit) return { v, format: `${code('#,##0')}\\ "${unit}"` };
  // Without a format, other programs show a taxpayer number of 12 digits as 5.00101E+11.
  return { v, format: !before && whole === digits && digits.length > 11 ? '0' : '' };
}
