import { ADMIN_RIGHTS, LATER, RIGHTS, type Right } from '#common/chats/rights';
import type { RightMap } from '#common/types';
import type { Service } from '../base/service';
import { changeOverwrites } from './overwriting';
import type { ChatRow, MemberRow, RoleRow } from './tables';

/** A right that this data folder knows, and since when. */
interface SinceRow {
  name: string;
  at: number;
}

declare module '../base/database' {
  interface Tables {
    rights_since: SinceRow;
  }
}

/** Gives a map the key of a new right, with the value of the right that it was part of. */
const learnt = (map: RightMap, key: string, was: string): RightMap => (was in map && !(key in map) ? { ...map, [key]: map[was] } : map);

/** When a right is split off another one, everybody keeps what they could and couldn't do. */
export function learnRights(service: Service, later: Record<string, { was: string | null }> = LATER): void {
  const { db } = service;
  for (const [name, { was }] of Object.entries(later)) {
    if (db.get('rights_since', name)) continue;
    db.add('rights_since', { name, at: Date.now() });
    if (!was) continue;
    for (const chat of db.all<ChatRow>`SELECT * FROM chats WHERE perms IS NOT NULL OR forum IS NOT NULL`) {
      if (chat.perms) db.change('chats', chat, { perms: learnt(chat.perms, name, was) });
      const side = (rights: string[]) => (rights.includes(was) && !rights.includes(name) ? [...rights, name] : rights);
      changeOverwrites(service, chat, ({ allow, deny }) => ({ allow: side(allow), deny: side(deny) }));
    }
    for (const role of db.all<RoleRow>`SELECT * FROM roles`) db.change('roles', role, { perms: learnt(role.perms, name, was) });
    // Administrators have a right through one that they are given (`ADMIN_RIGHTS`), which may be new as well.
    const [now, before] = [name, was].map((right) => RIGHTS[right as Right].admins);
    if (now in ADMIN_RIGHTS)
      for (const member of db.all<MemberRow>`SELECT * FROM members WHERE rights IS NOT NULL`) {
        const could = before in ADMIN_RIGHTS ? (member.rights?.[before] ?? 0) : before === 'none' ? 0 : 1;
        db.change('members', member, { rights: { [now]: could, ...member.rights } });
      }
  }
}
