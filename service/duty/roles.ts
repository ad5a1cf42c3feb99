import { DUTIES, type Duty } from '#common/duties';
import { own } from '#common/own';
import type { StaffRole } from '#common/records/admin';
import type { Person } from '../base/guests';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';

declare module '../people/tables' {
  interface UserRow {
    staff_role?: StaffRole | null;
    /** Whether they are owner or administrator. `roleFields` sets it along with `staff_role`. */
    is_admin?: boolean;
  }
}

/** The most senior first. */
export const ROLES = {
  owner: 'Владелец',
  admin: 'Администратор',
  moderator: 'Модератор',
  support: 'Поддержка',
} as const satisfies Record<StaffRole, string>;

const ORDER = Object.keys(ROLES) as StaffRole[];

export const roleFields = (role: StaffRole | null): Pick<Person, 'staff_role' | 'is_admin'> => ({
  staff_role: role,
  is_admin: role === 'owner' || role === 'admin',
});

export const serves = ({ staff_role }: Person, duty: Duty): boolean => !!staff_role && DUTIES[staff_role].includes(duty);

/** All members of the staff with this duty. */
export const staffFor = ({ db }: Service, duty: Duty): Person[] =>
  db.all<Person>`SELECT * FROM users WHERE staff_role IS NOT NULL`.filter((user) => serves(user, duty));

/** The requests under `/api/admin/` that aren't for administrators alone, by the next part of their path. */
const SHARED: Record<string, Duty> = { reports: 'reports', stats: 'support', support: 'support' };

/** Every request passes here before it is carried out. Those of the staff's panel need a duty. */
export function admit(path: string, me?: Person): void {
  const [, part] = /^\/api\/admin\/([^/]+)/.exec(path) ?? [];
  if (!part || (me && serves(me, own(SHARED, part) ?? 'service'))) return;
  refuse(403, me?.staff_role ? 'У вашей роли нет на это прав' : 'Это могут только сотрудники сервиса');
}

/**
 * The roles that somebody can give and take, which are also those about whose holders they can decide. Owners name administrators,
 * and nobody can name owners.
 */
export const givenBy = (me: Person): StaffRole[] =>
  serves(me, 'service') ? ORDER.slice(ORDER.indexOf(me.staff_role as StaffRole) + 1) : [];

/** Whether somebody is out of reach: oneself, and people of the same or a higher role. */
export const isAbove = (me: Person, other: Person): boolean => !!other.staff_role && !givenBy(me).includes(other.staff_role);

/**
 * Refuses decisions about people above. `logForStaff` calls it for every action. Call it earlier where something is shown or can't
 * be undone.
 */
export function needAbove(me: Person, other: Person): void {
  if (isAbove(me, other)) refuse(403, 'Это касается сотрудника сервиса: решает тот, кто старше по роли');
}

/** Ids of everybody above, with their bots, for lists that leave them out. */
export function peopleAbove(me: Person): Sql {
  const above = sql`SELECT id FROM users WHERE staff_role IN (SELECT value FROM json_each(${ORDER.filter((role) => !givenBy(me).includes(role))}))`;
  return sql`(${above} UNION SELECT id FROM users WHERE owner_id IN (${above}))`;
}
