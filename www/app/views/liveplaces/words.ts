/*
 * Puts the end and the last update of a live location, both in ms, into short Russian phrases.
 * Each call reckons from the current time, so a text on screen stays current only if it is made
 * again.
 */
import { plural } from '#common/format';

const secondsTo = (until: number): number => Math.max(0, (until - Date.now()) / 1000);

/** "ещё 1 ч 30 мин", "ещё 12 минут" */
export function timeLeft(until: number): string {
  const seconds = Math.round(secondsTo(until));
  if (seconds >= 3600) {
    // Rounded to minutes before the hours are split off: 7190 s give 120 minutes and so "2 ч", not
    // "1 ч 60 мин".
    const whole = Math.round(seconds / 60);
    return `ещё ${Math.floor(whole / 60)} ч${whole % 60 ? ` ${whole % 60} мин` : ''}`;
  }
  const minutes = Math.max(1, Math.ceil(seconds / 60));
  // Rounding up makes 60 minutes of 3541 to 3599 s, which is put as an hour.
  return minutes >= 60 ? 'ещё 1 ч' : `ещё ${plural(minutes, 'минуту', 'минуты', 'минут')}`;
}

/** The same in short: "2ч", "12м" */
export function shortLeft(until: number): string {
  const seconds = secondsTo(until);
  const minutes = Math.max(1, Math.ceil(seconds / 60));
  // Minutes round up, hours to the nearest: 5000 s give "1ч", 5400 s give "2ч".
  return minutes >= 60 ? `${Math.round(seconds / 3600)}ч` : `${minutes}м`;
}

/** The age of the last known position. */
export function freshness(updated = Date.now()): string {
  const seconds = Math.round((Date.now() - updated) / 1000);
  // An update time ahead of this clock gives a negative age, which also lands here.
  if (seconds < 45) return 'обновлено только что';
  const minutes = Math.round(seconds / 60);
  return minutes < 60 ? `обновлено ${minutes} мин назад` : `обновлено ${Math.round(minutes / 60)} ч назад`;
}
