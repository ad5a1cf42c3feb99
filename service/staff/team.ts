/*
 * Serves requests that list the staff, change a person's role and read the action log, and offers
 * the same role change as a console command. Both ways of changing a role end in `setRole`, which
 * writes the row, logs the action and then notifies devices. Questions of rank are settled in the
 * request handler before that call, so a new caller of `setRole` has to bring its own checks.
 */
import type { ActionLogEntry, StaffMember, StaffRole, StaffTeam } from '#common/records/admin';
import * as check from '../base/check';
import type { Command } from '../base/commands';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { tellStaff } from '../duty/counts';
import { type ActionRow, logForStaff } from '../duty/log';
import { givenBy, needAbove, ROLES, roleFields } from '../duty/roles';
import { faceAt } from '../people/faces';
import { userByName } from '../people/names';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';

const SHOWN = 500;
/**
 * The key order of `ROLES` is also the order in which the staff list is grouped.
 */
const EVERY = Object.keys(ROLES) as StaffRole[];

/** Gives somebody a role or takes it away, and tells their devices. */
function setRole(service: Service, user: UserRow, role: StaffRole | null, by?: UserRow): void {
  const { db, realtime } = service;
  // Refused before the first write, so that neither the row nor the log changes.
  if (user.is_bot || user.gone) refuse(400, 'Роль можно дать только человеку');
  db.change('users', user, roleFields(role));
  logForStaff(db, 'role', { by, target_id: user.id, details: [role ? ROLES[role] : 'Без роли'] });
  // Sent after the row has changed, so that whoever reloads on these messages finds the new role.
  realtime.send([user.id], 'me:refresh', {});
  tellStaff(service, 'team');
}

/** Requests about the staff and its log. */
export function team(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/admin/staff', ({ me }): StaffTeam => {
    const staff = db.all<UserRow & { staff_role: StaffRole }>`SELECT * FROM users WHERE staff_role IS NOT NULL ORDER BY name, id`;
    const member = (user: (typeof staff)[0]): StaffMember => ({
      ...faceOf(service, user),
      role: user.staff_role,
      role_name: ROLES[user.staff_role],
    });
    return {
      roles: Object.fromEntries(givenBy(me).map((role) => [role, ROLES[role]])),
      staff: EVERY.flatMap((role) => staff.filter(({ staff_role }) => staff_role === role).map(member)),
    };
  });

  routes.on('POST /api/admin/staff', ({ me, body }) => {
    // Just an explicit null takes the role away; a missing one goes through the check like other
    // values.
    const role = body.role === null ? null : check.oneOf(body.role, EVERY, 'Роль');
    const named = 'user_id' in body ? db.get('users', check.id(body.user_id, 'Сотрудник')) : null;
    // An id that finds nobody falls through to the username.
    const user = named ?? userByName(db, check.text(body.username, 'Логин', 64, 1)) ?? refuse(404, 'Пользователь не найден');
    needAbove(me, user);
    // Taking a role away skips this line and depends on `needAbove` alone.
    if (role && !givenBy(me).includes(role)) refuse(403, 'Администраторов назначает владелец');
    setRole(service, user, role, me);
  });

  routes.on('GET /api/admin/logs', (): ActionLogEntry[] => {
    const actions = db.all<ActionRow>`SELECT * FROM staff_actions ORDER BY id DESC LIMIT ${SHOWN}`;
    return actions.map(({ by_id, target_id, ...action }) => {
      const by = db.get('users', by_id);
      // Closed accounts are shown, too: without a name, the action would look automatic.
      return { ...action, admin: by && faceOf(service, by), target: faceAt(service, target_id) };
    });
  });
}

export const commands: Record<string, Command> = {
  role: {
    usage: 'role anya admin',
    about: `takes anya into the staff (${EVERY.join(', ')}; none: out of it)`,
    run: (service, name, role) => {
      const user = userByName(service.db, name ?? '');
      // "none" and an unknown word both become null here, so the next line looks at the word
      // itself: "none" passes, "boss" gets the question back.
      const found = EVERY.find((one) => one === role) ?? null;
      if (!user || (!found && role !== 'none')) return 'Who, and which role?';
      setRole(service, user, found);
      return `${user.username}: ${role}`;
    },
  },
};
