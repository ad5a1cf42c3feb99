import { setImmediate as pause } from 'node:timers/promises';
import type { Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { tellChat } from '../chats/members';
import type { ChatRow, MemberRow } from '../chats/tables';
import { moveMessages } from '../messages/moving';
import type { MessageRow } from '../messages/tables';

const AT_ONCE = 500;

/** The first message that somebody hasn't read yet: what is put in comes before it, so that it counts as read. */
function firstUnread({ db }: Service, members: MemberRow[]): number {
  const unread = members.map(
    ({ chat_id, user_id, read }) =>
      db.number`
        SELECT id FROM messages
        WHERE chat_id = ${chat_id} AND id > ${read} AND type <> 'system' AND sender_id IS NOT ${user_id}
        ORDER BY id LIMIT 1` || Number.POSITIVE_INFINITY,
  );
  return Math.min(...unread);
}

/**
 * Makes room in a chat for messages of these times, each between those that were written here before and after it. Gives
 * the number from which on the free ones are theirs.
 */
export async function makeRoom(service: Service, chat_id: number, times: number[]): Promise<number> {
  const { db } = service;
  const { base, moves } = db.transaction(() => {
    const members = db.all<MemberRow>`SELECT * FROM members WHERE chat_id = ${chat_id}`;
    // Messages that somebody has cleared stay below the imported ones, which are to be there for both.
    const cleared = Math.max(0, ...members.map((member) => member.cleared ?? 0));
    const standing = db.all<Pick<MessageRow, 'id' | 'created_at'>>`
      SELECT id, created_at FROM messages WHERE chat_id = ${chat_id} AND id > ${cleared} ORDER BY id`;
    const base = 1 + db.number`SELECT seq FROM sqlite_sequence WHERE name = 'messages'`;
    db.run`UPDATE sqlite_sequence SET seq = ${base + times.length + standing.length} WHERE name = 'messages'`;

    const unread = firstUnread(service, members);
    const moves: [number, number][] = [];
    let before = 0;
    for (const { id, created_at } of standing) {
      if (id >= unread) before = times.length;
      while (before < times.length && times[before] <= created_at) before++;
      if (before) moves.push([id, base + before + moves.length]);
    }
    return { base, moves };
  });
  for (let end = moves.length; end > 0; end -= AT_ONCE) {
    db.transaction(() => moveMessages(service, chat_id, moves.slice(Math.max(0, end - AT_ONCE), end)));
    await pause();
  }
  return base;
}

/** Has every device forget what it knows of a chat's messages, and of their numbers, and ask again. */
export function tellAnew(service: Service, chat_id: number): void {
  tellChat(service, chat_id, 'chat_reload', { chat_id });
  tellChat(service, chat_id, 'chat', (reader) => chatFor(service, service.db.get('chats', chat_id) as ChatRow, reader));
}
