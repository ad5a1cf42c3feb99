import { ADMIN_RIGHTS, LATER, RIGHTS, type Right } from '#common/chats/rights';
import type { Overwrite, Overwrites } from '#common/records/server';
import type { RightMap } from '#common/types';
import type { Service } from '../base/service';
import type { ChatRow, MemberRow, RoleRow, TopicRow } from './tables';

/** Since when a data folder knows a right that is newer than it. */
interface SinceRow {
  name: string;
  at: number;
}

declare module '../base/database' {
  interface Tables {
    rights_since: SinceRow;
  }
}

/** Has a map that knows one key decide the same about another that it doesn't know yet. */
const learnt = (map: RightMap, key: string, was: string): RightMap => (was in map && !(key in map) ? { ...map, [key]: map[was] } : map);

function overwritesWith(set: Overwrites, key: string, was: string): Overwrites {
  const side = (keys: string[]) => (keys.includes(was) && !keys.includes(key) ? [...keys, key] : keys);
  const entry = ({ allow, deny }: Overwrite) => ({ allow: side(allow), deny: side(deny) });
  const all = (entries: Record<string, Overwrite>) => Object.fromEntries(Object.entries(entries).map(([id, one]) => [id, entry(one)]));
  return { everyone: entry(set.everyone), roles: all(set.roles), users: all(set.users) };
}

/** Whoever could do something before it became a right of its own can do it on, and whoever couldn't still can't. */
export function learnRights({ db }: Service, later: Record<string, { was: string | null }> = LATER): void {
  for (const [name, { was }] of Object.entries(later)) {
    if (db.get('rights_since', name)) continue;
    db.add('rights_since', { name, at: Date.now() });
    if (!was) continue;
    const decided = <T extends { overwrites?: Overwrites | null }>(place: T): T =>
      place.overwrites ? { ...place, overwrites: overwritesWith(place.overwrites, name, was) } : place;
    for (const chat of db.all<ChatRow>`SELECT * FROM chats WHERE coalesce(perms, categories, general) IS NOT NULL`) {
      const { perms, categories, general } = chat;
      db.change('chats', chat, {
        perms: perms && learnt(perms, name, was),
        categories: categories?.map(decided),
        general: general && decided(general),
      });
    }
    for (const role of db.all<RoleRow>`SELECT * FROM roles`) db.change('roles', role, { perms: learnt(role.perms, name, was) });
    for (const topic of db.all<TopicRow>`SELECT * FROM topics WHERE overwrites IS NOT NULL`) db.change('topics', topic, decided(topic));
    // An administrator has it by something that they are given, which may be as new.
    const [now, before] = [name, was].map((right) => RIGHTS[right as Right].admins);
    if (now in ADMIN_RIGHTS)
      for (const member of db.all<MemberRow>`SELECT * FROM members WHERE rights IS NOT NULL`) {
        const could = before in ADMIN_RIGHTS ? (member.rights?.[before] ?? 0) : before === 'none' ? 0 : 1;
        db.change('members', member, { rights: { [now]: could, ...member.rights } });
      }
  }
}
