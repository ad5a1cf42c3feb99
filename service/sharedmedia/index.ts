/*
 * Lists what was shared in a chat by kind, a page at a time. The kind from the request becomes an
 * SQL condition on message types through isIn, and each kind has its own partial index. For the
 * next page a client sends the id of the oldest message it has as "before".
 */
import { PER_PAGE } from '#common/limits';
import { SHARED } from '#common/messages/kinds';
import * as check from '../base/check';
import type { Area } from '../base/service';
import { Sql } from '../base/sql';
import { seenChat } from '../chats/access';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { visibleTo } from '../messages/visible';

/** The condition of a list. Each list has a partial index, which SQLite only uses for exactly the same condition. */
const isIn = (list: keyof typeof SHARED): Sql => new Sql([`type IN (${SHARED[list].map((type) => `'${type}'`).join(', ')})`], []);

/**
 * The types in each index must match SHARED, in the same order. Changing a list there without
 * rebuilding its index leaves the query to a slower search.
 */
export default {
  needs: ['messages'],
  steps: [
    `CREATE INDEX messages_media ON messages (chat_id, id) WHERE type IN ('image', 'gif', 'video', 'album');
     CREATE INDEX messages_files ON messages (chat_id, id) WHERE type IN ('file', 'audio');
     CREATE INDEX messages_voice ON messages (chat_id, id) WHERE type IN ('voice', 'videonote');`,
  ],
  start(service) {
    const { db, routes } = service;
    /** A page of shared media, newest first. */
    routes.on('GET /api/chats/:id/media', ({ me, id, query }) => {
      const { chat, member } = seenChat(service, id, me);
      const list = check.oneOf(query.get('kind'), ['media', 'files', 'voice'], 'Вложения');
      // IS NOT 1 also holds for null, so media without the "once" mark stay in; with != they would
      // drop out. Without "before" the page starts at the newest message.
      const found = db.all<MessageRow>`
        SELECT * FROM messages
        WHERE chat_id = ${id} AND ${isIn(list)} AND id < ${check.number(query.get('before'), Number.MAX_SAFE_INTEGER)}
          AND ${visibleTo(service, chat, member)} AND json_extract(media, '$.once') IS NOT 1
        ORDER BY id DESC LIMIT ${PER_PAGE.shared}`;
      return found.map((message) => messageFor(service, message, me.id));
    });
  },
} satisfies Area;
