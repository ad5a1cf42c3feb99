import type { Service } from '../base/service';
import { allows } from './privacy';
import type { UserRow } from './tables';

/** "2027-03-05", where this service stands. */
export const today = (): string => new Date().toLocaleDateString('sv');

/** What a reader may know of somebody's birthday: "YYYY-MM-DD", or "--MM-DD" where the year is theirs to keep. */
export function birthdayFor(service: Service, user: UserRow, reader: number): { birthday: string | null; bday_today: boolean } {
  const { id, birth_date, privacy } = user;
  if (!birth_date || !allows(service, user, reader, 'birthday')) return { birthday: null, bday_today: false };
  const birthday = privacy?.hide_birth_year && id !== reader ? `-${birth_date.slice(4)}` : birth_date;
  return { birthday, bday_today: birth_date.slice(5) === today().slice(5) };
}
