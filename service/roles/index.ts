/*
 * Connects roles and rights to the service. `start` hands the service to `making`, `giving` and
 * `nicks`, then adds a request of its own that changes what everyone in a group may do: it stores
 * the new perms, logs the difference and tells the members. Two events fill outgoing records: a
 * chat's record gets its roles and, for a member, that reader's own rights, while a member's
 * record gets role ids, title and nick.
 */
import { GROUP_RIGHTS, TOLD_RIGHTS } from '#common/chats/rights';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { ADMIN_DEFAULTS, adminRightsOf, ChatRights, everyoneIn, need } from '../chats/rights';
import { roleChat, tellRights } from './chat';
import { giving } from './giving';
import { making } from './making';
import { nicks, nicksOf } from './nicks';
import { changedInWords, everyoneFrom } from './ranks';

/** Administrators, roles, and what all members may do. */
function start(service: Service): void {
  const { db, events, routes } = service;
  making(service);
  giving(service);
  nicks(service);

  routes.on('POST /api/chats/:id/perms', ({ me, id, body }) => {
    const { chat, member } = roleChat(service, id, me);
    if (chat.type !== 'group') refuse(400, 'Разрешения бывают в группах');
    need(service, chat, member, chat.server ? 'manage_roles' : 'change_info', 'Это решают администраторы');
    const changed = db.change('chats', chat, { perms: everyoneFrom(service, chat, member, body, GROUP_RIGHTS) });
    // Both sides go through `everyoneIn`, so the log names the rights that really differ, not just
    // the keys that were sent.
    logOnServer(service, id, 'perms', me, { details: { changed: changedInWords(everyoneIn(chat), everyoneIn(changed)) } });
    tellRights(service, changed);
  });

  events.on('chat record', ({ record, chat, member }) => {
    if (chat.pair) return;
    const rights = new ChatRights(service, chat);
    record.roles = [...rights.roles.values()].map(({ id, name, color, icon, position }) => ({ id, name, color, icon, position }));
    if (chat.type === 'group') record.perms = everyoneIn(chat);
    // A reader who isn't a member gets the roles and, in a group, the perms, but nothing about
    // rights of their own.
    if (!member) return;
    const own = rights.of(member);
    record.my_perms = Object.fromEntries(TOLD_RIGHTS.map((right) => [right, own.has(right) ? 1 : 0]));
    record.my_rights = adminRightsOf(service, chat, member);
    record.admin_title = member.admin_title ?? null;
    if (!chat.server) return;
    record.nicks = nicksOf(service, chat.id);
    record.my_nick = member.nick ?? null;
  });
  events.on('member record', ({ record, member }) => {
    const { role_ids = [], rights, admin_title = null, nick = null, role } = member;
    // `role_id` repeats the first of `role_ids`: [7, 3] gives 7, and a member without roles gets
    // null.
    Object.assign(record, { role_ids, role_id: role_ids[0] ?? null, admin_title, nick });
    if (role === 'admin') record.rights = rights ?? ADMIN_DEFAULTS;
  });
}

export default {
  needs: ['topics'],
  steps: ['CREATE INDEX members_by_nick ON members (chat_id) WHERE nick IS NOT NULL'],
  start,
} satisfies Area;
