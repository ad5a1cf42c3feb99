import { hm, plural, sameDay } from '#common/format';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** When an event begins: "Завтра, 20:00". */
export function when(time: number): string {
  const now = Date.now();
  const date = () => new Date(time).toLocaleDateString('ru-RU', { weekday: 'short', day: 'numeric', month: 'long' });
  const day = sameDay(time, now) ? 'Сегодня' : sameDay(time, now + DAY) ? 'Завтра' : date();
  return `${day}, ${hm(time)}`;
}

/** How long it is until then. */
export function inLeft(time: number): string {
  const minutes = Math.round((time - Date.now()) / MINUTE);
  if (minutes <= 0) return 'уже идёт';
  if (minutes < 60) return `через ${minutes} мин.`;
  const hours = Math.round(minutes / 60);
  return `через ${hours < 48 ? plural(hours, 'час', 'часа', 'часов') : plural(Math.round(hours / 24), 'день', 'дня', 'дней')}`;
}

/** The next full or half hour that is at least an hour away. */
export const suggestedStart = (): number => Math.ceil((Date.now() + HOUR) / (HOUR / 2)) * (HOUR / 2);

/** A moment as fields for a date and a time hold it, on the clock of this device. */
export const toLocalInput = (time: number): string =>
  new Date(time - new Date(time).getTimezoneOffset() * MINUTE).toISOString().slice(0, 16);

/** What such a field says; null when that is no time. */
export const fromLocalInput = (value: string): number | null => new Date(value).getTime() || null;
