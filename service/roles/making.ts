import { ADMIN_RIGHTS, GROUP_RIGHTS, HINTS, RIGHTS, type Right, SERVER_RIGHTS } from '#common/chats/rights';
import { LENGTHS } from '#common/limits';
import type { RoleCatalogue } from '#common/records/roles';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { sound } from '../base/sql';
import { logOnServer } from '../chats/audit';
import { ADMIN_DEFAULTS, adminRightsOf, ChatRights, needOwn, rightsOf } from '../chats/rights';
import type { ChatRow, MemberRow, RoleRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { managedRoles, roleChat, tellRights } from './chat';
import { changedInWords, changedRights, needAllOf, rightMap } from './ranks';

export const MOST_ROLES = 100;

/** The rights that roles can give. In a channel, roles are only badges. */
const givenIn = ({ type, server }: ChatRow): Right[] =>
  server ? SERVER_RIGHTS.flatMap(([, keys]) => keys) : type === 'group' ? GROUP_RIGHTS : [];

/** Requests to create, edit and sort roles. */
export function making(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/chats/:id/roles', ({ me, id }): RoleCatalogue => {
    const { chat, member } = roleChat(service, id, me);
    const rights = new ChatRights(service, chat);
    const own = rightsOf(service, chat, member);
    const counts = new Map(
      db.all<{ role: number; count: number }>`
        SELECT value AS role, count(*) AS count FROM members, json_each(${sound('role_ids')}) WHERE chat_id = ${id} GROUP BY value`.map(
        ({ role, count }) => [role, count],
      ),
    );
    const can_manage = own.has('manage_roles');
    return {
      roles: [...rights.roles.values()].map(({ chat_id: _, hoist = false, mentionable = true, ...role }) => ({
        ...role,
        hoist,
        mentionable,
        editable: can_manage && role.position + 1 > rights.rank(member),
        members: counts.get(role.id) ?? 0,
      })),
      role_perms: Object.fromEntries(givenIn(chat).map((key) => [key, RIGHTS[key].label])),
      own: [...own],
      ...(chat.server && { role_groups: SERVER_RIGHTS, hints: HINTS }),
      admin_rights: Object.fromEntries(Object.entries(ADMIN_RIGHTS).map(([key, { label }]) => [key, label])),
      admin_defaults: ADMIN_DEFAULTS,
      my_rights: adminRightsOf(service, chat, member) ?? {},
      can_manage,
      can_add_admins: own.has('add_admins'),
      server: !!chat.server,
    };
  });

  /** Reads a role from a request. */
  const roleFrom = (body: Body, chat: ChatRow, member: MemberRow, before?: RoleRow) => {
    const perms = rightMap(body.perms ?? {}, givenIn(chat));
    needOwn(rightsOf(service, chat, member), changedRights(before?.perms ?? {}, perms));
    const color = check.text(body.color, 'Цвет', 7, 7);
    if (!/^#[\da-f]{6}$/i.test(color)) refuse(400, 'Цвет: неверный код');
    return {
      name: check.text(body.name, 'Название роли', LENGTHS.role, 1),
      icon: check.text(body.icon, 'Значок', LENGTHS.emoji) || null,
      color,
      perms,
      hoist: !!body.hoist,
      mentionable: body.mentionable !== false,
    };
  };
  const lowerRole = (id: number, roleId: number, me: UserRow) => {
    const found = managedRoles(service, id, me);
    const role = found.rights.roles.get(roleId) ?? refuse(404, 'Эту роль уже удалили');
    if (role.position + 1 <= found.rights.rank(found.member)) refuse(403, 'Эта роль не ниже вашей');
    return { ...found, role };
  };

  routes.keyed('POST /api/chats/:id/roles', ({ me, id, body }) => {
    const { chat, member, rights } = managedRoles(service, id, me);
    if (rights.roles.size >= MOST_ROLES) refuse(400, `Можно создать до ${MOST_ROLES} ролей`);
    const position = 1 + Math.max(0, ...[...rights.roles.values()].map((role) => role.position));
    const role = db.add('roles', { ...roleFrom(body, chat, member), chat_id: id, position });
    logOnServer(service, id, 'role_create', me, { target: role.name });
    tellRights(service, chat);
    return { id: role.id };
  });
  routes.on('PATCH /api/chats/:id/roles/:role_id', ({ me, id, role_id, body }) => {
    const { chat, member, role } = lowerRole(id, role_id, me);
    const perms = { ...role.perms, ...check.fields(body.perms ?? {}, 'Права') };
    const changed = db.change('roles', role, roleFrom({ ...role, ...body, perms }, chat, member, role));
    logOnServer(service, id, 'role_update', me, { target: changed.name, details: { changed: changedInWords(role.perms, changed.perms) } });
    tellRights(service, chat);
  });
  routes.on('DELETE /api/chats/:id/roles/:role_id', ({ me, id, role_id }) => {
    const { chat, member, rights, role } = lowerRole(id, role_id, me);
    needAllOf(service, rights, member, role);
    db.delete('roles', role_id);
    db.run`
      UPDATE members SET role_ids = (SELECT json_group_array(value) FROM json_each(${sound('role_ids')}) WHERE value <> ${role_id})
      WHERE chat_id = ${id} AND EXISTS (SELECT 1 FROM json_each(${sound('role_ids')}) WHERE value = ${role_id})`;
    logOnServer(service, id, 'role_delete', me, { target: role.name });
    tellRights(service, chat);
  });
  routes.on('POST /api/chats/:id/roles/order', ({ me, id, body }) => {
    const { chat, member, rights } = managedRoles(service, id, me);
    const ids = check.ids(body.ids, 'Роли', MOST_ROLES);
    const known = [...rights.roles.keys()];
    if (ids.length !== known.length || ids.some((one) => !rights.roles.has(one))) refuse(409, 'Роли уже изменились. Откройте их ещё раз');
    const top = rights.rank(member);
    known.forEach((role, at) => {
      if (role !== ids[at] && (rights.roles.get(role) as RoleRow).position + 1 <= top)
        refuse(403, 'Переставить можно только роли ниже вашей');
    });
    ids.forEach((role, at) => void db.run`UPDATE roles SET position = ${at + 1} WHERE id = ${role}`);
    logOnServer(service, id, 'role_update', me);
    tellRights(service, chat);
  });
}
