import type { Service } from '../base/service';
import { allows } from './privacy';
import type { UserRow } from './tables';

/** "2027-03-05", in the service's own time zone. */
export const today = (): string => new Date().toLocaleDateString('sv');

/** Whose birthday to celebrate on a date, as "03-05". People born on 29 February have it on 1 March in most years. */
export function birthdaysOn(date: string): string[] {
  const day = date.slice(5);
  const isLeap = new Date(Date.UTC(Number(date.slice(0, 4)), 1, 29)).getUTCMonth() === 1;
  return day === '03-01' && !isLeap ? [day, '02-29'] : [day];
}

/** A birthday as a reader may see it: "YYYY-MM-DD", or "--MM-DD" when the year is hidden. */
export function birthdayFor(service: Service, user: UserRow, reader: number): { birthday: string | null; bday_today: boolean } {
  const { id, birth_date, privacy } = user;
  if (!birth_date || !allows(service, user, reader, 'birthday')) return { birthday: null, bday_today: false };
  const birthday = privacy?.hide_birth_year && id !== reader ? `-${birth_date.slice(4)}` : birth_date;
  return { birthday, bday_today: birthdaysOn(today()).includes(birth_date.slice(5)) };
}
