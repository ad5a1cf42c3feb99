/*
 * Puts a moment into Russian words by shifting it into the user's zone and reading it as UTC.
 */
import { MONTHS } from '#common/format';

const DAY = 86_400_000;
const NEAR = ['сегодня', 'завтра', 'послезавтра'];

/** "завтра в 09:00", in the user's time zone. `zone` is its offset in minutes. */
export function momentIn(at: number, now: number, zone: unknown): string {
  const ahead = typeof zone === 'number' && Math.abs(zone) <= 16 * 60 ? zone * 60_000 : 0;
  const there = new Date(at + ahead);
  // Counts midnights, not hours: from 22:30, two hours later is already tomorrow. Past days give
  // negative numbers, which `NEAR` lacks, so they get a date.
  const days = Math.floor((at + ahead) / DAY) - Math.floor((now + ahead) / DAY);
  const date = `${there.getUTCDate()} ${MONTHS[there.getUTCMonth()]}`;
  const year = there.getUTCFullYear() === new Date(now + ahead).getUTCFullYear() ? '' : ` ${there.getUTCFullYear()} года`;
  return `${NEAR[days] ?? date + year} в ${there.toISOString().slice(11, 16)}`;
}
