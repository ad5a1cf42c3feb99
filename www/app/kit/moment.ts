import { askDate, type Day, inWords, two } from './datewheels';
import { fill, h, html } from './html';
import { icon } from './icons';
import { toast } from './toast';

interface MomentOptions {
  title?: string;
  /** In ms since 1970. */
  start?: number | null;
  from?: number;
  to?: number;
  /** True by default. */
  time?: boolean;
}

const dayOf = (moment: number): Required<Day> => {
  const at = new Date(moment);
  return { year: at.getFullYear(), month: at.getMonth() + 1, day: at.getDate(), hour: at.getHours(), minute: at.getMinutes() };
};

const momentOf = ({ year, month, day, hour = 0, minute = 0 }: Day): number => {
  const at = new Date(2000, month - 1, 1, hour, minute);
  // `new Date` takes years below 100 for those of the last century.
  at.setFullYear(year, month - 1, day);
  return at.getTime();
};

/** "5 марта 2027, 09:30", in local time. */
export function momentText(moment: number, time = true): string {
  const day = dayOf(moment);
  return inWords(day) + (time ? `, ${two(day.hour)}:${two(day.minute)}` : '');
}

/** Asks for a day and a time, if wanted between two moments. Null when the user closes the sheet. */
export async function pickMoment({ title = 'Дата и время', start, from, to, time = true }: MomentOptions = {}): Promise<number | null> {
  const moment = start ?? Math.max(Date.now(), from ?? 0);
  const [first, last] = [from === undefined ? 1900 : dayOf(from).year, to === undefined ? 2100 : dayOf(to).year];
  const begin = time || from === undefined ? from : momentOf({ ...dayOf(from), hour: 0, minute: 0 });
  const accept = (day: Day) => momentOf(day) >= (begin ?? -Infinity) && momentOf(day) <= (to ?? Infinity);
  const chosen = await askDate({
    title,
    start: dayOf(moment),
    years: Array.from({ length: last - first + 1 }, (_, i) => first + i),
    time,
    note: (day) => (accept(day) ? new Date(momentOf(day)).toLocaleDateString('ru', { weekday: 'long' }) : 'Это время не подходит'),
    accept,
  });
  return chosen && momentOf(time ? chosen : { ...chosen, hour: 0, minute: 0 });
}

/** Whether a moment is far enough in the future to reach the service in time. Otherwise shows a toast. */
export function isAhead(moment: number): boolean {
  const ahead = moment > Date.now() + 30_000;
  if (!ahead) toast('Выберите время в будущем');
  return ahead;
}

/** The time of day on the day `days` from today. */
export const clockOn = (days: number, hour: number): number => new Date().setHours(24 * days + hour, 0, 0, 0);

export interface MomentField extends HTMLElement {
  /** The chosen time in ms. It isn't called `value`, since a button turns that into a text. */
  moment: number | null;
}

/** A form field for a day and a time, with its `moment`. */
export function momentField(label: string, { start = null, ...options }: MomentOptions = {}): MomentField {
  const field = h<MomentField>(html`<button type="button" class="field moment-field"></button>`);
  const set = (value: number | null) => {
    field.moment = value;
    const text = value === null ? 'Не указано' : momentText(value, options.time);
    fill(field, html`<small>${label}</small><b class="${value === null && 'unset'}">${text}</b>${icon('calendar', 22)}`);
  };
  field.onclick = async () => {
    const value = await pickMoment({ title: label, ...options, start: field.moment });
    if (value !== null) set(value);
    field.focus();
  };
  set(start);
  return field;
}
