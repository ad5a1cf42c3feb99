import { LENGTHS } from '../../www/app/core/limits';
import type { RoleCatalogue } from '../../www/app/views/roles/types';
import * as check from '../base/check';
import { merged } from '../base/merged';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { ADMIN_DEFAULTS, ADMIN_RIGHTS, GROUP_RIGHTS, hintsOf, labelOf, type Right, SERVER_RIGHTS } from '../chats/rightnames';
import { adminRightsOf, ChatRights, everyoneIn, may, need, needAbove, rightsOf } from '../chats/rights';
import type { ChatRow, MemberRow, RoleRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { tellTopics } from '../topics/records';
import { rankFrom, rightMap } from './ranks';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has become an administrator, has other rights as one, or is none any more. */
    ranked: { chat: ChatRow; member: MemberRow };
  }
}

/** Administrators with their rights, roles with theirs, and what everybody may do. */

const MOST_ROLES = 100;

/** What roles can give in a chat. In a channel they are badges. */
const givenIn = ({ type, server }: ChatRow): Right[] =>
  server ? SERVER_RIGHTS.flatMap(([, keys]) => keys) : type === 'group' ? GROUP_RIGHTS : [];

/** After the rights of many have changed, everybody's record and channels are others. */
export function tellRights(service: Service, chat: ChatRow): void {
  tellChat(service, chat.id, 'chat', (reader) => chatFor(service, chat, reader));
  if (chat.forum) tellTopics(service, chat.id);
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  const common = (id: number, me: UserRow): { chat: ChatRow; member: MemberRow } => {
    const found = ownChat(service, id, me);
    return found.chat.pair ? refuse(400, 'Роли бывают в группах и каналах') : found;
  };
  const managed = (id: number, me: UserRow) => {
    const found = common(id, me);
    need(service, found.chat, found.member, 'manage_roles', 'Ролями управляют администраторы');
    return { ...found, rights: new ChatRights(service, found.chat) };
  };
  const otherIn = (id: number, userId: number): MemberRow => db.get('members', id, userId) ?? refuse(404, 'Этого человека здесь уже нет');
  /** Tells somebody whose own rights are others. */
  const tellOne = (chat: ChatRow, userId: number) => {
    realtime.send([userId], 'chat', chatFor(service, chat, userId));
    if (!chat.forum) return;
    events.tell('rights changed', { chat_id: chat.id });
    realtime.send([userId], 'topics:changed', { chat_id: chat.id });
  };

  routes.on('GET /api/chats/:id/roles', ({ me, id }): RoleCatalogue => {
    const { chat, member } = common(id, me);
    const rights = new ChatRights(service, chat);
    const own = rightsOf(service, chat, member);
    const counts = new Map(
      db.all<{ role: number; count: number }>`
        SELECT value AS role, count(*) AS count FROM members, json_each(role_ids) WHERE chat_id = ${id} GROUP BY value`.map(
        ({ role, count }) => [role, count],
      ),
    );
    const can_manage = own.has('manage_roles');
    return {
      roles: [...rights.roles.values()].map(({ chat_id: _, hoist = false, mentionable = true, ...role }) => ({
        ...{ ...role, hoist, mentionable },
        editable: can_manage && role.position + 1 > rights.rank(member),
        members: counts.get(role.id) ?? 0,
      })),
      role_perms: Object.fromEntries(givenIn(chat).map((key) => [key, labelOf(key as never)])),
      ...(chat.server && { role_groups: SERVER_RIGHTS, hints: hintsOf() }),
      admin_rights: Object.fromEntries(Object.entries(ADMIN_RIGHTS).map(([key, [label]]) => [key, label])),
      admin_defaults: ADMIN_DEFAULTS,
      my_rights: adminRightsOf(service, chat, member) ?? {},
      can_manage,
      can_add_admins: own.has('add_admins'),
      server: !!chat.server,
    };
  });

  /** A role as a request wants it. Nobody gives what they don't have. */
  const roleFrom = (body: Body, chat: ChatRow, member: MemberRow, before?: RoleRow) => {
    const own = rightsOf(service, chat, member);
    const perms = rightMap(body.perms ?? {}, givenIn(chat));
    for (const [key, given] of Object.entries(perms))
      if (given && !before?.perms[key] && !own.has(key as Right))
        refuse(403, `Нельзя выдать право, которого нет у вас: «${labelOf(key as never)}»`);
    const color = check.text(body.color, 'Цвет', 7, 7);
    if (!/^#[\da-f]{6}$/i.test(color)) refuse(400, 'Цвет: неверный код');
    return {
      name: check.text(body.name, 'Название роли', LENGTHS.role, 1),
      icon: check.text(body.icon, 'Значок', 32) || null,
      ...{ color, perms, hoist: !!body.hoist, mentionable: body.mentionable !== false },
    };
  };
  const lowerRole = (id: number, roleId: number, me: UserRow) => {
    const found = managed(id, me);
    const role = found.rights.roles.get(roleId) ?? refuse(404, 'Эту роль уже удалили');
    if (role.position + 1 <= found.rights.rank(found.member)) refuse(403, 'Эта роль не ниже вашей');
    return { ...found, role };
  };

  routes.keyed('POST /api/chats/:id/roles', ({ me, id, body }) => {
    const { chat, member, rights } = managed(id, me);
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
    db.change('roles', role, roleFrom({ ...role, ...body, perms }, chat, member, role));
    logOnServer(service, id, 'role_update', me, { target: role.name });
    tellRights(service, chat);
  });
  routes.on('DELETE /api/chats/:id/roles/:role_id', ({ me, id, role_id }) => {
    const { chat, role } = lowerRole(id, role_id, me);
    db.delete('roles', role_id);
    db.run`
      UPDATE members SET role_ids = (SELECT json_group_array(value) FROM json_each(role_ids) WHERE value <> ${role_id})
      WHERE chat_id = ${id} AND EXISTS (SELECT 1 FROM json_each(role_ids) WHERE value = ${role_id})`;
    logOnServer(service, id, 'role_delete', me, { target: role.name });
    tellRights(service, chat);
  });
  routes.on('POST /api/chats/:id/roles/order', ({ me, id, body }) => {
    const { chat, member, rights } = managed(id, me);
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

  const giveRoles = (me: UserRow, id: number, userId: number, wanted: number[]) => {
    const { chat, member, rights } = managed(id, me);
    const other = otherIn(id, userId);
    if (userId !== me.id) needAbove(service, chat, member, other);
    const before = other.role_ids ?? [];
    const changed = [...wanted.filter((role) => !before.includes(role)), ...before.filter((role) => !wanted.includes(role))];
    for (const role of changed) {
      const { position } = rights.roles.get(role) ?? refuse(404, 'Эту роль уже удалили');
      if (position + 1 <= rights.rank(member)) refuse(403, 'Выдавать можно только роли ниже своей');
    }
    if (!changed.length) return;
    db.change('members', other, { role_ids: wanted });
    const names = rights.rolesOf({ ...other, role_ids: wanted }).map(({ name }) => name);
    logOnServer(service, id, 'member_roles', me, { target_id: userId, details: { roles: names } });
    tellOne(chat, userId);
  };
  routes.on('POST /api/chats/:id/members/:user_id/role', ({ me, id, user_id, body }) =>
    giveRoles(me, id, user_id, body.role_id === null ? [] : [check.id(body.role_id, 'Роль')]),
  );
  routes.on('POST /api/chats/:id/members/:user_id/roles', ({ me, id, user_id, body }) => {
    const { role_ids } = merged(body, { role_ids: otherIn(id, user_id).role_ids ?? [] });
    giveRoles(me, id, user_id, check.ids(role_ids, 'Роли', MOST_ROLES));
  });

  routes.on('POST /api/chats/:id/admins/:user_id', ({ me, id, user_id, body }) => {
    const { chat, member } = common(id, me);
    need(service, chat, member, 'add_admins', 'Администраторов назначают владелец и те, кому он это доверил');
    const other = otherIn(id, user_id);
    needAbove(service, chat, member, other);
    if (!check.flag(body.admin, 'Администратор')) {
      const lowered = db.change('members', other, { role: 'member', rights: undefined, admin_title: null });
      logOnServer(service, id, 'admin_remove', me, { target_id: user_id });
      events.tell('ranked', { chat, member: lowered });
      return tellOne(chat, user_id);
    }
    const raised = db.change('members', other, { role: 'admin', ...rankFrom(service, chat, member, body, other) });
    logOnServer(service, id, 'admin_update', me, { target_id: user_id });
    events.tell('ranked', { chat, member: raised });
    tellOne(chat, user_id);
  });

  routes.on('POST /api/chats/:id/my-title', ({ me, id, body }) => {
    const { member } = common(id, me);
    if (member.role === 'member') refuse(403, 'Должность есть у владельца и администраторов');
    db.change('members', member, { admin_title: check.text(body.title, 'Должность', LENGTHS.rank) || null });
  });

  routes.on('POST /api/chats/:id/members/:user_id/nick', ({ me, id, user_id, body }) => {
    const { chat, member } = common(id, me);
    if (!chat.server) refuse(400, 'Свои ники бывают на серверах');
    const other = otherIn(id, user_id);
    if (user_id !== me.id) {
      need(service, chat, member, 'manage_nicks', 'Чужие ники меняют администраторы');
      needAbove(service, chat, member, other);
    } else if (!may(service, chat, member, 'manage_nicks')) need(service, chat, member, 'change_nick', 'Менять ник на этом сервере нельзя');
    const nick = check.text(body.nick, 'Ник', 32) || null;
    db.change('members', other, { nick });
    if (user_id !== me.id) logOnServer(service, id, 'nick', me, { target_id: user_id, details: { nick } });
    const nicks = nicksOf(id);
    tellChat(service, id, 'chat', (reader) => ({ id, nicks, my_nick: nicks[reader] ?? null }));
  });

  routes.on('POST /api/chats/:id/perms', ({ me, id, body }) => {
    const { chat, member } = common(id, me);
    if (chat.type !== 'group') refuse(400, 'Разрешения бывают в группах');
    need(service, chat, member, chat.server ? 'manage_roles' : 'change_info', 'Это решают администраторы');
    const changed = db.change('chats', chat, { perms: { ...chat.perms, ...rightMap(body, GROUP_RIGHTS) } });
    logOnServer(service, id, 'perms', me);
    tellRights(service, changed);
  });

  const nicksOf = (id: number): Record<number, string> =>
    Object.fromEntries(
      db.all<MemberRow>`SELECT * FROM members WHERE chat_id = ${id} AND nick IS NOT NULL`.map(({ user_id, nick }) => [
        user_id,
        nick as string,
      ]),
    );

  events.on('chat record', ({ record, chat, member }) => {
    if (chat.pair) return;
    const rights = new ChatRights(service, chat);
    record.roles = [...rights.roles.values()].map(({ id, name, color, icon, position }) => ({ id, name, color, icon, position }));
    if (chat.type === 'group') record.perms = everyoneIn(chat);
    if (!member) return;
    record.my_rights = adminRightsOf(service, chat, member);
    record.admin_title = member.admin_title ?? null;
    if (!chat.server) return;
    record.nicks = nicksOf(chat.id);
    record.my_nick = member.nick ?? null;
  });
  events.on('member record', ({ record, member }) => {
    const { role_ids = [], rights, admin_title = null, nick = null, role } = member;
    Object.assign(record, { role_ids, role_id: role_ids[0] ?? null, admin_title, nick });
    if (role === 'admin') record.rights = rights ?? ADMIN_DEFAULTS;
  });
}

export default {
  needs: ['topics'],
  steps: ['CREATE INDEX members_by_nick ON members (chat_id) WHERE nick IS NOT NULL'],
  start,
} satisfies Area;
