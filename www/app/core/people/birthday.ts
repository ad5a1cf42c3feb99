import { MONTHS, plural } from '#common/format';

/** "YYYY-MM-DD", or "--MM-DD" without the year. */
const BIRTHDAY = /^(\d{4}|--)-?(\d\d)-(\d\d)$/;

export function yearsSince(year: number, month: number, day: number): number {
  const now = new Date();
  const came = now.getMonth() + 1 > month || (now.getMonth() + 1 === month && now.getDate() >= day);
  return now.getFullYear() - year - (came ? 0 : 1);
}

/** "30 лет" */
export const ageText = (years: number): string => plural(years, 'год', 'года', 'лет');

/** The age, or null where the birthday has no year. */
export function ageOf(birthday: string | null | undefined): number | null {
  const [, year, month, day] = BIRTHDAY.exec(birthday ?? '') ?? [];
  return Number(year) ? yearsSince(Number(year), Number(month), Number(day)) : null;
}

/** "14 марта 1996 · 30 лет", "14 марта" without the year, or "" for an invalid date. */
export function birthdayText(birthday: string | null | undefined): string {
  const [, year, month, day] = BIRTHDAY.exec(birthday ?? '') ?? [];
  const name = MONTHS[Number(month) - 1];
  if (!name) return '';
  const age = ageOf(birthday);
  return `${Number(day)} ${name}${age === null ? '' : ` ${year} · ${ageText(age)}`}`;
}
