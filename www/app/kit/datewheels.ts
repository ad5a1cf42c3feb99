/*
 * Asks for a date, and for a time if wanted, with one wheel for each part. Each wheel reports to
 * `read`, which gathers the positions into one `Day`, keeps the day within its month, redraws the
 * preview and enables or disables the button. The promise resolves when the sheet closes: with the
 * date if the button confirmed it, otherwise with null.
 */
import { MONTHS } from '#common/format';
import { $, fill, html } from './html';
import { sheet } from './sheet';
import { haptic } from './touch';
import { wheel } from './wheel';

/**
 * These names stand alone on the wheel; `MONTHS` has the form that follows a day, as in "5 марта".
 */
const MONTH_NAMES = ['Январь', 'Февраль', 'Март', 'Апрель', 'Май', 'Июнь', 'Июль', 'Август', 'Сентябрь', 'Октябрь', 'Ноябрь', 'Декабрь'];

export interface Day {
  year: number;
  /** From 1 to 12. */
  month: number;
  day: number;
  hour?: number;
  minute?: number;
}

export const two = (n: number): string => String(n).padStart(2, '0');

/**
 * Day 0 is the last day of the month before, and `Date` counts months from 0. So `daysIn(2004, 2)`
 * asks for day 0 of March and gets 29.
 */
export const daysIn = (year: number, month: number): number => new Date(year, month, 0).getDate();

/** "5 марта 1990" */
export const inWords = ({ year, month, day }: Day): string => `${day} ${MONTHS[month - 1]} ${year}`;

const upTo = (count: number): number[] => Array.from({ length: count }, (_, i) => i + 1);
const padded = (count: number): string[] => Array.from({ length: count }, (_, i) => two(i));

interface Options {
  title: string;
  start: Day;
  /** The years to choose from, in this order. */
  years: readonly number[];
  /** Also asks for hour and minute. */
  time?: boolean;
  /** The small line under the chosen date. */
  note(chosen: Day): string;
  /**
   * Runs at each reading of the wheels; false disables the button. Without it, every date can be
   * confirmed.
   */
  accept?(chosen: Day): boolean;
}

/** Asks for a date with wheels. Null when the user closes the sheet. */
export function askDate({ title, start, years, time, note, accept }: Options): Promise<Day | null> {
  return new Promise((resolve) => {
    // A copy, since `read` writes into it and the caller's `start` must stay as it was.
    const date = { ...start };
    let chosen: Day | null = null;
    const { el, body, signal, close } = sheet({
      title,
      body: html`<div class="date-preview" aria-live="polite"></div><div class="${time ? 'wheels timed' : 'wheels'}"></div>`,
      foot: html`<button class="btn primary wide">Готово</button>`,
      onClose: () => resolve(chosen),
    });
    const done = $<HTMLButtonElement>('.primary', el)!;

    // Uses all the wheels, so it must not run before the last of them is created below.
    const read = () => {
      date.year = years[year.index()];
      date.month = month.index() + 1;
      const length = daysIn(date.year, date.month);
      // The day depends on the year and month just read: with the wheel on 31, February 2004 gives
      // 29. The wheel is refilled only when the length differs, then put on the shortened day to
      // match the preview.
      date.day = Math.min(day.index() + 1, length);
      if (day.el.childElementCount !== length) {
        day.fill(upTo(length));
        day.jump(date.day - 1);
      }
      if (time) [date.hour, date.minute] = [hour.index(), minute.index()];
      const clock = time ? `, ${two(date.hour!)}:${two(date.minute!)}` : '';
      fill($('.date-preview', body)!, html`<b>${inWords(date)}${clock}</b><small>${note(date)}</small>`);
      done.disabled = accept?.(date) === false;
    };
    const day = wheel('День', upTo(daysIn(date.year, date.month)), read, signal);
    const month = wheel('Месяц', time ? MONTH_NAMES.map((name) => name.slice(0, 3)) : MONTH_NAMES, read, signal);
    const year = wheel('Год', years, read, signal);
    // Both wheels exist even without `time`, but then they are neither shown nor read.
    const hour = wheel('Часы', padded(24), read, signal);
    const minute = wheel('Минуты', padded(60), read, signal);
    $('.wheels', body)!.append(day.el, month.el, year.el, ...(time ? [hour.el, minute.el] : []));
    day.jump(date.day - 1);
    month.jump(date.month - 1);
    // A year that isn't in the list gives −1, which becomes the first entry.
    year.jump(Math.max(0, years.indexOf(date.year)));
    if (time) {
      hour.jump(date.hour ?? 0);
      minute.jump(date.minute ?? 0);
    }
    read();

    done.addEventListener('click', () => {
      // A wheel may have moved since the last preview. This reading can also disable the button,
      // hence the check after it.
      read();
      if (done.disabled) return;
      haptic(10);
      // Must come before `close`, because `onClose` resolves with whatever `chosen` holds.
      chosen = date;
      close();
    });
  });
}
