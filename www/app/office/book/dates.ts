const DAY = 86_400_000;
/** The serial number of 1 January 1970. */
const EPOCH = 25_569;

/** The date of a serial number, in UTC. Null outside the years 0 to 9999. */
function momentOf(serial: number): Date | null {
  const date = new Date(Math.round((serial - EPOCH) * DAY));
  return date.getTime() >= -62_167_219_200_000 && date.getTime() < 253_402_300_800_000 ? date : null;
}

/** The serial number of a date, in the user's local time. */
export const serialOf = (now: Date): number => (now.getTime() - now.getTimezoneOffset() * 60_000) / DAY + EPOCH;

/** In a number format, quoted text, brackets and characters after a backslash aren't codes. */
const LITERAL = /"[^"]*"|\[(?!h+\]|m+\]|s+\])[^\]]*\]|\\./gi;

const known = new Map<string, boolean>();

/** Whether a format shows a date or time. */
export function isOfDays(format: string | undefined): boolean {
  if (!format) return false;
  let answer = known.get(format);
  if (answer === undefined) known.set(format, (answer = /[dyhs]|mm/i.test(format.replace(LITERAL, ''))));
  return answer;
}

/** Whether a format shows a time only. */
export const isOfTimes = (format: string | undefined): boolean => isOfDays(format) && !/[dy]|mmm/i.test(format!.replace(LITERAL, ''));

/** What to subtract from a date for the file, which may count from 1904. Times without a date are the same everywhere. */
export const lackOf = (format: string | undefined, days: number): number => (days && isOfDays(format) && !isOfTimes(format) ? days : 0);

const PIECE = /"([^"]*)"|\[(h+)\]|\[[^\]]*\]|\\(.)|am\/pm|(y+|m+|d+|h+|s+)(?:\.0+)?|_.|\*.|./gi;
const words = (options: Intl.DateTimeFormatOptions, part: string, date: Date): string =>
  new Intl.DateTimeFormat('ru', { ...options, timeZone: 'UTC' }).formatToParts(date).find(({ type }) => type === part)!.value;

/** A date in its format: "dd.mm.yyyy" → "15.03.2026". Null if the number is no date. */
export function showDay(serial: number, format: string): string | null {
  if (serial < 0 && isOfTimes(format)) return `-${showDay(-serial, format)}`;
  const date = momentOf(serial);
  if (!date) return null;
  const [code] = format.split(';');
  const half = /am\/pm/i.test(code);
  let last = '';
  return code.replace(PIECE, (piece, quoted?: string, all?: string, escaped?: string, letters = '', at = 0) => {
    if (all) {
      last = 'h';
      return String(Math.floor(Math.round(serial * DAY) / 3_600_000)).padStart(all.length, '0');
    }
    if (quoted !== undefined || escaped !== undefined) return quoted ?? escaped!;
    if (/^[[_*]/.test(piece)) return piece[0] === '_' ? ' ' : '';
    if (/^am/i.test(piece)) return date.getUTCHours() < 12 ? 'AM' : 'PM';
    if (!letters) return piece;
    const kind = letters[0].toLowerCase();
    // After hours and before seconds, "m" means minutes.
    const isMinutes = kind === 'm' && letters.length < 3 && (last === 'h' || /^[^a-zа-я]*s/i.test(code.slice(at + piece.length)));
    last = kind;
    const number = (value: number) => String(value).padStart(Math.min(letters.length, 2), '0');
    if (isMinutes) return number(date.getUTCMinutes());
    if (kind === 'h') return number(half ? date.getUTCHours() % 12 || 12 : date.getUTCHours());
    if (kind === 's') return number(date.getUTCSeconds());
    if (kind === 'y') return letters.length > 2 ? String(date.getUTCFullYear()).padStart(4, '0') : number(date.getUTCFullYear() % 100);
    if (kind === 'd' && letters.length > 2) return words({ weekday: letters.length > 3 ? 'long' : 'short' }, 'weekday', date);
    if (kind === 'd') return number(date.getUTCDate());
    if (letters.length < 3) return number(date.getUTCMonth() + 1);
    return words({ day: /d/i.test(code) ? 'numeric' : undefined, month: letters.length > 3 ? 'long' : 'short' }, 'month', date);
  });
}

export const DAYS = 'dd.mm.yyyy';
export const DAYS_AND_TIMES = 'dd.mm.yyyy hh:mm';

const TYPED = /^(?:(\d{1,2})\.(\d{1,2})\.(\d{4}|\d\d)|(\d{4})-(\d\d)-(\d\d))(?:[ T](\d{1,2}):(\d\d))?$/;

const TIME = /^([01]?\d|2[0-3]):([0-5]\d)(?::([0-5]\d))?$/;

function readTime(text: string): { v: number; format: string } | undefined {
  const [found, hours, minutes, seconds] = TIME.exec(text) ?? [];
  if (!found) return undefined;
  return { v: (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds ?? 0)) / 86_400, format: seconds ? 'hh:mm:ss' : 'hh:mm' };
}

/** The serial number and format of "01.02.2026" or "12:30". Undefined if the text is neither a date nor a time. */
export function readDay(text: string): { v: number; format: string } | undefined {
  const [found, d, m, y, isoYear, isoMonth, isoDay, hours, minutes = 0] = TYPED.exec(text) ?? [];
  if (!found) return readTime(text);
  const year = Number(isoYear ?? (y.length < 4 ? 2000 + Number(y) - (Number(y) > 49 ? 100 : 0) : y));
  const [month, day] = [Number(isoMonth ?? m), Number(isoDay ?? d)];
  const time = Number(hours ?? 0) * 60 + Number(minutes);
  const date = new Date(Date.UTC(year, month - 1, day));
  // The 30th of February and 25 o'clock don't exist.
  if (date.getUTCMonth() !== month - 1 || date.getUTCDate() !== day || year < 1900 || Number(hours ?? 0) > 23 || Number(minutes) > 59)
    return undefined;
  const format = isoYear ? 'yyyy-mm-dd' : DAYS;
  return { v: date.getTime() / DAY + EPOCH + time / 1440, format: hours === undefined ? format : `${format} hh:mm` };
}
