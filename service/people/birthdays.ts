import type { Service } from '../base/service';
import { allows } from './privacy';
import type { UserRow } from './tables';

/** "2027-03-05", where this service stands. */
export const today = (): string => new Date().toLocaleDateString('sv');

/** The days, as "03-05", whose people have their birthday on a date. Who was born on 29 February has it on 1 March in most years. */
export function birthdaysOn(date: string): string[] {
  const day = date.slice(5);
  const isLeap = new Date(Date.UTC(Number(date.slice(0, 4)), 1, 29)).getUTCMonth() === 1;
  return day === '03-01' && !isLeap ? [day, '02-29'] : [day];
}

/** What a reader may know of somebody's birthday: "YYYY-MM-DD", or "--MM-DD" where the year is theirs to keep. */
export function birthdayFor(service: Service, user: UserRow, reader: number): { birthday: string | null; bday_today: boolean } {
  const { id, birth_date, privacy } = user;
  if (!birth_date || !allows(service, user, reader, 'birthday')) return { birthday: null, bday_today: false };
  const birthday = privacy?.hide_birth_year && id !== reader ? `-${birth_date.slice(4)}` : birth_date;
  return { birthday, bday_today: birthdaysOn(today()).includes(birth_date.slice(5)) };
}
