/*
 * Builds the whole member list of a server in one answer. Users, faces, visible presence and
 * current activities are loaded in bulk into maps and sets, then one pass over the memberships
 * turns each into a record and puts it in a single group. Sorting comes last, once the groups are
 * complete.
 */
import { folded } from '#common/messages/plaintext';
import type { MemberGroup, ServerMember, ServerMembers } from '#common/records/server';
import type { User } from '#common/types';
import { activityOf } from '../activity';
import type { Service } from '../base/service';
import { ChatRights } from '../chats/rights';
import type { MemberRow } from '../chats/tables';
import { allows } from '../people/privacy';
import { facesOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { serverOf } from './records';

/** A key for sorting names by the Russian alphabet. `Intl.Collator` takes a second for 10,000 names. */
const placeOf = (name: string): string => name.toLowerCase().replaceAll('ё', 'е\uffff');

/** The members of a server: those online by role, then the others. */
export function members(service: Service): void {
  const { db, realtime, routes } = service;

  routes.on('GET /api/servers/:id/members', ({ me, id, query }): ServerMembers => {
    const { chat, member } = serverOf(service, id, me);
    const rights = new ChatRights(service, chat);
    const roles = [...rights.roles.values()];
    const can_manage = rights.of(member).has('manage_roles');
    // Someone who still has to accept the rules gets empty lists, not an error.
    if (rights.mustAccept(member)) return { groups: [], roles: [], can_manage };
    const q = folded((query.get('q') ?? '').trim());
    const users = db.all<UserRow>`SELECT users.* FROM members JOIN users ON users.id = user_id WHERE chat_id = ${id}`;
    // Users who hide `last_seen` from the viewer are missing here and so are listed as offline,
    // even while connected. Bots skip this check and count as online.
    const shown = new Set(users.filter((user) => allows(service, user, me.id, 'last_seen')).map((user) => user.id));
    const faces = new Map(facesOf(service, users, me.id).map((face) => [face.id, face]));
    const busy = new Set(db.values<number>`SELECT user_id FROM activities`);
    // Only hoisted roles get a group of their own. Members with just other roles fall through to
    // the general online group.
    const apart = new Map<number, ServerMember[]>(roles.filter(({ hoist }) => hoist).map((role) => [role.id, []]));
    const [here, away]: ServerMember[][] = [[], []];
    for (const row of db.all<MemberRow>`SELECT * FROM members WHERE chat_id = ${id}`) {
      const face = faces.get(row.user_id) as User;
      const { name: real, username } = face;
      const name = row.nick ?? real;
      // Searches the nickname, the real name and the username, so a member with a nickname can
      // still be found by their real name. An empty query keeps everyone.
      if (q && ![name, real, username ?? ''].some((word) => folded(word).includes(q))) continue;
      const own = rights.rolesOf(row);
      const [first] = own;
      const online = face.is_bot || (shown.has(row.user_id) && realtime.online(row.user_id));
      // Changes the record in place: copying 10,000 of them takes twice as long.
      const record: ServerMember = Object.assign(face, {
        name,
        online,
        role: row.role,
        title: row.admin_title ?? undefined,
        real_name: row.nick ? real : null,
        role_color: first?.color ?? null,
        role_icon: first?.icon ?? null,
        activity: online && busy.has(row.user_id) ? activityOf(service, row.user_id) : null,
        roles: own.map((role) => role.id),
      });
      // The first hoisted role decides the group. With an unhoisted role A before a hoisted role
      // B, the member is listed under B but has A's colour and icon. Offline members ignore roles
      // here.
      const group = online ? (own.map((role) => apart.get(role.id)).find(Boolean) ?? here) : away;
      group.push(record);
    }
    // Roles that aren't hoisted get an empty list here, and the filter then removes them along
    // with groups that the search left empty.
    const groups: MemberGroup[] = [
      ...roles.map(({ id, name, color = null, icon = null }) => ({ title: name, color, icon, members: apart.get(id) ?? [] })),
      { title: 'В сети', members: here },
      { title: 'Не в сети', members: away },
    ].filter(({ members }) => members.length);
    // Computes each sort key once instead of in every comparison. The key places "ё" after all of
    // "е" and before "ж": "ель", "ёлка", "жук".
    const places = new Map(groups.flatMap(({ members }) => members.map((one) => [one, placeOf(one.name)])));
    const place = (one: ServerMember) => places.get(one) as string;
    for (const group of groups) group.members.sort((a, b) => (place(a) < place(b) ? -1 : 1));
    // Leaves `perms` out of the roles, so viewers don't receive what each role may do.
    return { groups, roles: roles.map(({ chat_id: _, perms: __, ...role }) => role), can_manage };
  });
}
