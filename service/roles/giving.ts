/*
 * Handles requests that change what a member may do in a group or channel: custom roles, the post
 * of administrator and an own title. Each first finds the chat and the members, then checks that
 * the asker may do this, and only then writes through `setRank`. Changes to another's roles or
 * post are then logged and the member is sent the chat's record again, which has to follow the
 * write to show the new rights.
 */
import { ADMIN_RIGHTS, type AdminRight } from '#common/chats/rights';
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { merged } from '../base/merged';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { setRank } from '../chats/ranking';
import { ADMIN_DEFAULTS, need, needAbove } from '../chats/rights';
import type { MemberRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { managedRoles, otherIn, roleChat, tellOwnRights } from './chat';
import { MOST_ROLES } from './making';
import { changedInWords, needAllOf, rankFrom } from './ranks';

/** Requests to give and take roles, and to appoint administrators. */
export function giving(service: Service): void {
  const { routes } = service;

  // Makes `wanted` the member's full list of roles: missing ones are added, and those not in it
  // are taken away.
  const giveRoles = (me: UserRow, id: number, userId: number, wanted: number[]) => {
    const { chat, member, rights } = managedRoles(service, id, me);
    const other = otherIn(service, id, userId);
    // Members may change their own roles without standing above themselves, but the checks of each
    // role below still hold.
    if (userId !== me.id) needAbove(service, chat, member, other);
    const before = other.role_ids ?? [];
    // Only roles that differ are checked. From [1, 2] to [2, 3] these are 3 and 1, so role 2 may
    // stand even if the asker couldn't give it.
    const changed = [...wanted.filter((role) => !before.includes(role)), ...before.filter((role) => !wanted.includes(role))];
    for (const role of changed) {
      const found = rights.roles.get(role) ?? refuse(404, 'Эту роль уже удалили');
      // A smaller number stands higher. An asker of rank 2 can't give the role at position 1, as 1
      // + 1 <= 2, but can give the one at position 2.
      if (found.position + 1 <= rights.rank(member)) refuse(403, 'Выдавать можно только роли ниже своей');
      needAllOf(service, rights, member, found);
    }
    // The same set of roles, even in another order, is neither written nor logged.
    if (!changed.length) return;
    setRank(service, chat, other, { role_ids: wanted }, me);
    const names = rights.rolesOf({ ...other, role_ids: wanted }).map(({ name }) => name);
    logOnServer(service, id, 'member_roles', me, { target_id: userId, details: { roles: names } });
    tellOwnRights(service, chat, userId);
  };
  // Sets a single role in place of all others; null takes every role away.
  routes.on('POST /api/chats/:id/members/:user_id/role', ({ me, id, user_id, body }) =>
    giveRoles(me, id, user_id, body.role_id === null ? [] : [check.id(body.role_id, 'Роль')]),
  );
  routes.on('POST /api/chats/:id/members/:user_id/roles', ({ me, id, user_id, body }) => {
    // The present roles go into `merged` along with the request. What comes out is again a full
    // list, so a role left out of it is taken away.
    const { role_ids } = merged(body, { role_ids: otherIn(service, id, user_id).role_ids ?? [] });
    giveRoles(me, id, user_id, check.ids(role_ids, 'Роли', MOST_ROLES));
  });

  routes.on('POST /api/chats/:id/admins/:user_id', ({ me, id, user_id, body }) => {
    const { chat, member } = roleChat(service, id, me);
    const other = otherIn(service, id, user_id);
    // Administrators can always resign.
    const resigns = user_id === me.id && member.role === 'admin' && body.admin === false;
    // Resigning skips both checks, since an administrator may lack the right to appoint and
    // doesn't stand above themselves.
    if (!resigns) {
      need(service, chat, member, 'add_admins', 'Администраторов назначают владелец и те, кому он это доверил');
      needAbove(service, chat, member, other);
    }
    if (!check.flag(body.admin, 'Администратор')) {
      // Rights and title go together with the post, so none of them is left for a later
      // appointment.
      setRank(service, chat, other, { role: 'member', rights: undefined, admin_title: null }, me);
      logOnServer(service, id, 'admin_remove', me, { target_id: user_id });
      return tellOwnRights(service, chat, user_id);
    }
    const raised = setRank(service, chat, other, { role: 'admin', ...rankFrom(service, chat, member, body, other) }, me);
    // An administrator without rights of their own has the defaults, and anybody else has none. A
    // new appointment is therefore logged with all the rights it brings.
    const rightsIn = ({ role, rights = ADMIN_DEFAULTS }: MemberRow) => (role === 'admin' ? rights : {});
    const changed = changedInWords(rightsIn(other), rightsIn(raised), (key) => ADMIN_RIGHTS[key as AdminRight].label);
    logOnServer(service, id, 'admin_update', me, { target_id: user_id, details: { changed } });
    tellOwnRights(service, chat, user_id);
  });

  routes.on('POST /api/chats/:id/my-title', ({ me, id, body }) => {
    const { chat, member } = roleChat(service, id, me);
    if (member.role === 'member') refuse(403, 'Должность есть у владельца и администраторов');
    // An empty title is stored as null, the same as after losing the post.
    setRank(service, chat, member, { admin_title: check.text(body.title, 'Должность', LENGTHS.rank) || null });
  });
}
