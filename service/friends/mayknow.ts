import type { PersonResult } from '#common/types';
import type { Service } from '../base/service';
import { friendsOf } from '../people/friendship';
import { allows } from '../people/privacy';
import type { UserRow } from '../people/tables';
import { peopleFor } from './person';

/**
 * People whom somebody may know: friends of friends, by the number of common ones, then members of the same groups. Those with a
 * pending request are included.
 */
export function mayKnow(service: Service, me: UserRow): PersonResult[] {
  const { db } = service;
  const friends = friendsOf(service, me.id);
  // Friends who hide their own friends are left out, or these would show here.
  const open = friends.filter((id) => allows(service, db.get('users', id) as UserRow, me.id, 'friends'));
  const likely = db.all<UserRow>`
    WITH mine AS (SELECT value AS id FROM json_each(${open})),
    near AS (
      SELECT user_id AS id, 3 AS weight FROM friends JOIN mine ON asked_by = mine.id WHERE accepted
      UNION ALL SELECT asked_by, 3 FROM friends JOIN mine ON user_id = mine.id WHERE accepted
      UNION ALL SELECT theirs.user_id, 1 FROM members AS own
        JOIN chats ON chats.id = own.chat_id AND chats.type = 'group' AND chats.is_public IS NOT TRUE
        JOIN members AS theirs ON theirs.chat_id = own.chat_id
        WHERE own.user_id = ${me.id})
    SELECT users.* FROM near JOIN users ON users.id = near.id
    WHERE users.id <> ${me.id} AND is_bot IS NOT TRUE AND gone IS NOT TRUE AND users.id NOT IN (SELECT value FROM json_each(${friends}))
      AND NOT EXISTS (SELECT 1 FROM blocks WHERE (blocked_by = users.id AND user_id = ${me.id}) OR (blocked_by = ${me.id} AND user_id = users.id))
    GROUP BY users.id
    ORDER BY sum(weight) DESC, users.id
    LIMIT 30`;
  return peopleFor(service, likely, me.id);
}
