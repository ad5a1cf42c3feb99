import { hm, plural, sameDay } from '#common/format';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** The start of an event: "Завтра, 20:00". */
export function when(time: number): string {
  const now = Date.now();
  const date = () => new Date(time).toLocaleDateString('ru-RU', { weekday: 'short', day: 'numeric', month: 'long' });
  const day = sameDay(time, now) ? 'Сегодня' : sameDay(time, now + DAY) ? 'Завтра' : date();
  return `${day}, ${hm(time)}`;
}

/** The time until then, in words. */
export function inLeft(time: number): string {
  const minutes = Math.round((time - Date.now()) / MINUTE);
  if (minutes <= 0) return 'уже идёт';
  if (minutes < 60) return `через ${minutes} мин.`;
  const hours = Math.round(minutes / 60);
  return `через ${hours < 48 ? plural(hours, 'час', 'часа', 'часов') : plural(Math.round(hours / 24), 'день', 'дня', 'дней')}`;
}

/** The next full or half hour that is at least an hour from now. */
export const suggestedStart = (): number => Math.ceil((Date.now() + HOUR) / (HOUR / 2)) * (HOUR / 2);

/** The value of a `datetime-local` field, in the device's time zone. */
export const toLocalInput = (time: number): string =>
  new Date(time - new Date(time).getTimezoneOffset() * MINUTE).toISOString().slice(0, 16);

/** The time of a `datetime-local` field; null when it is empty. */
export const fromLocalInput = (value: string): number | null => new Date(value).getTime() || null;
