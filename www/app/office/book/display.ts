import type { Cell } from './book';
import { isOfDays, isOfTimes, showDay } from './dates';

const number = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 10 });

/** What a format says of money and percents. */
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

/** What a format makes of a number: a day, a time, percents, money of some currency, or nothing of these. */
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

/** A value as the grid shows it. Of the formats, those count that make it something else than a plain number. */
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
  // "000" makes 7 a 007.
  if (/^0+$/.test(format ?? '') && value >= 0) return String(value).padStart(format!.length, '0');
  // A number of four digits may be a year.
  return Math.abs(value) < 10_000 || format === '@' ? String(value) : text.replace(/[\u00a0\u202f]/g, ' ');
}

/** From here on, a number that nobody has computed is more often that of a phone, a passport or a company than an amount. */
const LONG = 1e9;

/** What a cell shows, given its value. */
export function shown(value: number | string | boolean, { f, format }: Cell = {}): string {
  return disp(value, format ?? (!f && typeof value === 'number' && value >= LONG ? '0' : undefined));
}

/** A value as one writes it: a plain number with a point, but a day as a day and percents as percents. */
export function written(value: number | string | boolean, format?: string): string {
  if (typeof value !== 'number' || !format || !Number.isFinite(value)) return String(value);
  if (isOfDays(format)) return showDay(value, format) ?? String(value);
  return signOf(format)?.sign === '%' ? `${Number((value * 100).toPrecision(15))}%` : String(value);
}
