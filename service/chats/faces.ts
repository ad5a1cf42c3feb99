import type { Service } from '../base/service';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';

/** Somebody looks different now: those who have a private chat with them see it at once. */
export function tellFace(service: Service, user: UserRow): void {
  const { db, realtime } = service;
  const seenBy = db.all<{ chat_id: number; user_id: number }>`
    SELECT others.chat_id, others.user_id FROM members AS own
    JOIN chats ON chats.id = own.chat_id AND chats.type = 'private'
    JOIN members AS others ON others.chat_id = own.chat_id AND others.user_id <> own.user_id
    WHERE own.user_id = ${user.id} AND others.user_id IN (SELECT value FROM json_each(${realtime.connected()}))`;
  for (const { chat_id, user_id } of seenBy) realtime.send([user_id], 'chat', { id: chat_id, peer: userFor(service, user, user_id) });
}
