import type { StaffRole } from '../../www/app/views/admin/types';
import type { Person } from '../base/guests';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';

declare module '../people/tables' {
  interface UserRow {
    staff_role?: StaffRole | null;
    /** Owners and administrators: what other areas ask. `roleFields` sets both. */
    is_admin?: boolean;
  }
}

/** Those who may do more come first. */
export const ROLES = {
  owner: 'Владелец',
  admin: 'Администратор',
  moderator: 'Модератор',
  support: 'Поддержка',
} as const satisfies Record<StaffRole, string>;

const ORDER = Object.keys(ROLES) as StaffRole[];

/** What is looked after: `service` is all that only administrators see, money and accounts above all. */
export type Duty = 'support' | 'reports' | 'service';

const DUTIES: Record<StaffRole, readonly Duty[]> = {
  owner: ['support', 'reports', 'service'],
  admin: ['support', 'reports', 'service'],
  moderator: ['support', 'reports'],
  support: ['support'],
};

export const roleFields = (role: StaffRole | null): Pick<Person, 'staff_role' | 'is_admin'> => ({
  staff_role: role,
  is_admin: role === 'owner' || role === 'admin',
});

export const serves = ({ staff_role }: Person, duty: Duty): boolean => !!staff_role && DUTIES[staff_role].includes(duty);

/** Everybody who looks after this. */
export const staffFor = ({ db }: Service, duty: Duty): Person[] =>
  db.all<Person>`SELECT * FROM users WHERE staff_role IS NOT NULL`.filter((user) => serves(user, duty));

/** Refuses those who don't look after this. Every request of the staff begins with it. */
export function onDuty(me: Person, duty: Duty): void {
  if (!serves(me, duty)) refuse(403, me.staff_role ? 'У вашей роли нет на это прав' : 'Это могут только сотрудники сервиса');
}

const rank = (role?: StaffRole | null): number => (role ? ORDER.length - ORDER.indexOf(role) : 0);

/** The roles that somebody may give and take: administrators are named by owners, owners by nobody. */
export const givenBy = ({ staff_role }: Person): StaffRole[] => ORDER.filter((role) => rank(role) < rank(staff_role));

/** Nobody bans their equals, or those who may do more. */
export function needAbove(me: Person, other: Person): void {
  if (rank(me.staff_role) <= rank(other.staff_role)) refuse(403, 'Это сотрудник сервиса: такое решает тот, кто старше по роли');
}
