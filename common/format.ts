/**
 * Turns times, durations, sizes, counts and names into short Russian texts for display. Times are
 * in ms and are read in the local time zone. The labels for days compare calendar days with the
 * current clock, so the same time gives another text later. Counts pair a number with the noun
 * form that Russian grammar asks for.
 */
const MONTHS_SHORT = ['янв', 'фев', 'мар', 'апр', 'мая', 'июн', 'июл', 'авг', 'сен', 'окт', 'ноя', 'дек'];
export const MONTHS = [
  'января',
  'февраля',
  'марта',
  'апреля',
  'мая',
  'июня',
  'июля',
  'августа',
  'сентября',
  'октября',
  'ноября',
  'декабря',
];
/**
 * Begins with Sunday because `getDay` returns 0 for it.
 */
const WEEKDAYS = ['вс', 'пн', 'вт', 'ср', 'чт', 'пт', 'сб'];
const DAY = 86_400_000;

const two = (n: number): string => String(n).padStart(2, '0');

export const sameDay = (a: number | Date, b: number | Date): boolean => new Date(a).toDateString() === new Date(b).toDateString();

/**
 * Steps back by a calendar day instead of 24 hours, so it holds when the clocks change. On 1
 * March, `setDate(0)` gives the last day of February.
 */
const yesterday = (time: number): boolean => {
  const day = new Date();
  day.setDate(day.getDate() - 1);
  return sameDay(time, day);
};

/** "09:05" */
export function hm(time: number): string {
  const date = new Date(time);
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
}

/** "5 мая" */
export const dayMonth = (time: number): string => `${new Date(time).getDate()} ${MONTHS_SHORT[new Date(time).getMonth()]}`;

/** "5 мая 2027 г." */
export const fullDate = (time: number): string =>
  new Date(time).toLocaleDateString('ru-RU', { day: 'numeric', month: 'long', year: 'numeric' });

/** The time column of the chat list. */
export function shortTime(time: number | null | undefined): string {
  // Zero counts as no time, too, not as 1970.
  if (!time) return '';
  if (sameDay(time, Date.now())) return hm(time);
  if (yesterday(time)) return 'вчера';
  // Under six days, the weekday can't be the same as today's, so the name is unambiguous. From six
  // days on, the date is shown.
  return Date.now() - time < 6 * DAY ? WEEKDAYS[new Date(time).getDay()] : dayMonth(time);
}

/** The separator between days in a conversation. */
export function dayLabel(time: number): string {
  if (sameDay(time, Date.now())) return 'Сегодня';
  if (yesterday(time)) return 'Вчера';
  const date = new Date(time);
  // The year is left out only if it is the current one.
  const year = date.getFullYear();
  return `${date.getDate()} ${MONTHS[date.getMonth()]}${year === new Date().getFullYear() ? '' : ` ${year}`}`;
}

export function ago(time: number): string {
  const seconds = (Date.now() - time) / 1000;
  // A time slightly in the future gives negative seconds and ends here as well.
  if (seconds < 60) return 'только что';
  // Comes before the day is looked at, so 23:50 seen at 00:30 is "40 мин. назад" and not
  // yesterday.
  if (seconds < 3600) return `${Math.floor(seconds / 60)} мин. назад`;
  return `${dayLabel(time).toLowerCase()} в ${hm(time)}`;
}

/** Seconds as "62:05". */
export function dur(seconds: number | null | undefined): string {
  // Rounds before splitting: 59.6 becomes 60 and then "1:00", where rounding the rest alone would
  // give "0:60". Null and NaN count as 0, and negative values are raised to 0.
  const whole = Math.max(0, Math.round(seconds || 0));
  return `${Math.floor(whole / 60)}:${two(whole % 60)}`;
}

export function fsize(bytes: number): string {
  if (bytes < 1024) return `${Math.round(bytes)} Б`;
  // MB is the largest unit, so 5 GB reads "5120.0 МБ".
  return bytes < 1_048_576 ? `${(bytes / 1024).toFixed(1)} КБ` : `${(bytes / 1_048_576).toFixed(1)} МБ`;
}

/** The form of a Russian noun that goes with the number. */
export function pluralForm(n: number, one: string, few: string, many: string): string {
  // Fractions take the form for few, as in "1.5 года".
  if (!Number.isInteger(n)) return few;
  const [tens, hundreds] = [n % 10, n % 100];
  if (tens === 1 && hundreds !== 11) return one;
  // The numbers 12 to 14 are exceptions in every hundred: 22 and 104 take `few`, but 12 and 112
  // take `many`.
  return tens >= 2 && tens <= 4 && (hundreds < 10 || hundreds >= 20) ? few : many;
}

/** The number with its noun: "3 участника". */
export const plural = (n: number, one: string, few: string, many: string): string => `${n} ${pluralForm(n, one, few, many)}`;

/** A compact count for views and members: "1.5K". */
export function fnum(n: number): string {
  // Drops an empty decimal: 1000 gives "1.0" and then "1K", 1500 stays "1.5K". Rounding can reach
  // the next unit without changing the letter, so 999,999 is "1000K".
  const short = (unit: number, letter: string) => (n / unit).toFixed(1).replace('.0', '') + letter;
  if (n >= 1_000_000) return short(1_000_000, 'M');
  return n >= 1000 ? short(1000, 'K') : String(n);
}

/** `fnum` with its noun: "1 участник", "1.5K участников". */
export const counted = (n: number, one: string, few: string, many: string): string =>
  `${fnum(n)} ${pluralForm(Math.min(n, 1000), one, few, many)}`;

/**
 * Splitting an empty string gives one empty piece, so a missing name comes back as '' and not
 * undefined.
 */
export const firstWord = (name: string | null | undefined): string => (name ?? '').trim().split(/\s+/)[0];

/** A link for display, without "https://". */
export const bareLink = (link: string): string => link.replace(/^https?:\/\//, '');

/** A name in quotation marks. Its own ones become inner marks: «Таверна „Северный ветер“». */
export const quoted = (text: unknown): string =>
  `«${String(text ?? '')
    .replaceAll('«', '„')
    .replaceAll('»', '“')}»`;
