import type { Cell } from './book';
import { isOfDays, isOfTimes, showDay } from './dates';

const number = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 10 });

/** The sign and decimal places of a format for money or percentages. */
interface Sign {
  sign: string;
  places: number;
}

const signs = new Map<string, Sign | null>();

function signOf(format: string): Sign | null {
  let found = signs.get(format);
  if (found !== undefined) return found;
  const [code] = format.split(';');
  const money = /\[\$([^-\]]+)/.exec(code) ?? /([₽€£]|(?<!\[)\$|р(?:уб)?\.)/.exec(code);
  const sign = /%/.test(code.replace(/"[^"]*"|\\./g, '')) ? '%' : money?.[1].trim();
  found = sign ? { sign, places: /[0#?]\.([0#?]+)/.exec(code)?.[1].length ?? 0 } : null;
  signs.set(format, found);
  return found;
}

/** What a format shows: a date, a time, percentages, a currency, or "" for anything else. */
export function meaningOf(format = ''): string {
  if (isOfDays(format)) return isOfTimes(format) ? 'time' : 'day';
  return signOf(format)?.sign.replace(/^р.*/, '₽') ?? '';
}

function withSign(value: number, { sign, places }: Sign): string {
  const text = (sign === '%' ? value * 100 : value).toLocaleString('ru-RU', {
    minimumFractionDigits: places,
    maximumFractionDigits: places,
  });
  return sign === '%' ? `${text}%` : `${text}\u00a0${sign}`;
}

/** A value as the grid shows it. Only formats for dates, times, money, percentages and leading zeros count. */
export function disp(value: number | string | boolean, format?: string): string {
  if (typeof value === 'boolean') return value ? 'ИСТИНА' : 'ЛОЖЬ';
  if (typeof value === 'string') return value;
  if (format && Number.isFinite(value)) {
    const text = isOfDays(format) ? showDay(value, format) : null;
    const sign = text === null && signOf(format);
    if (text !== null || sign) return text ?? withSign(value, sign as Sign);
  }
  const text = number.format(value);
  if (text === '-0') return '0';
  if (!Number.isInteger(value)) return text;
  // "000" shows 7 as 007.
  if (/^0+$/.test(format ?? '') && value >= 0) return String(value).padStart(format!.length, '0');
  // A number of four digits may be a year, so it gets no thousands separator.
  return Math.abs(value) < 10_000 || format === '@' ? String(value) : text.replace(/[\u00a0\u202f]/g, ' ');
}

/** Larger numbers without a formula are usually phone, passport or company numbers, not amounts. */
const LONG = 1e9;

export function shown(value: number | string | boolean, { f, format }: Cell = {}): string {
  return disp(value, format ?? (!f && typeof value === 'number' && value >= LONG ? '0' : undefined));
}

/** A value as the user would type it: numbers with a point, dates and percentages in their format. */
export function written(value: number | string | boolean, format?: string): string {
  if (typeof value !== 'number' || !format || !Number.isFinite(value)) return String(value);
  if (isOfDays(format)) return showDay(value, format) ?? String(value);
  return signOf(format)?.sign === '%' ? `${Number((value * 100).toPrecision(15))}%` : String(value);
}
