import { setImmediate as pause } from 'node:timers/promises';
import type { Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { tellChat } from '../chats/members';
import type { ChatRow, MemberRow } from '../chats/tables';
import { moveMessages } from '../messages/moving';
import type { MessageRow } from '../messages/tables';

const AT_ONCE = 500;

/** The first message that a member hasn't read. Imported ones go before it, so that they count as read. */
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
 * Moves messages of a chat so that there are free ids for imported ones, sorted by time. Returns the first id of the range reserved
 * for them.
 */
export async function makeRoom(service: Service, chat_id: number, times: number[]): Promise<number> {
  const { db } = service;
  const { base, moves } = db.transaction(() => {
    const members = db.all<MemberRow>`SELECT * FROM members WHERE chat_id = ${chat_id}`;
    // Imported messages go after those that a member has cleared, so that both can see them.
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

/** Tells all clients to load the chat again, since its messages have new ids. */
export function tellReload(service: Service, chat_id: number): void {
  tellChat(service, chat_id, 'chat_reload', { chat_id });
  tellChat(service, chat_id, 'chat', (reader) => chatFor(service, service.db.get('chats', chat_id) as ChatRow, reader));
}
