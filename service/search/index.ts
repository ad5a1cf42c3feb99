/*
 * Builds the word index over messages and answers searches for people, public chats, messages and
 * names. The migration steps create the index and the tag table and fill them from messages that
 * are already there; later the `worded` event keeps `found_by` up to date. Both message searches
 * go through `find`, which takes the chats to look in from its caller, so the caller decides what
 * is left out. The tag routes are registered from here too.
 */
import { PER_PAGE } from '#common/limits';
import { folded, isSearched } from '#common/messages/plaintext';
import type { FoundMessage } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { anyWith, emojiWords, widerWordIndex, wordIndex } from '../base/words';
import { chatFor } from '../chatlist/records';
import { ownChat } from '../chats/access';
import type { ChatRow } from '../chats/tables';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { tagsOf } from '../messages/tags';
import { visibleIn } from '../messages/visible';
import { calledSo } from '../people/labels';
import { bare, chatByName, userByName } from '../people/names';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';
import { foundBy, foundFor, open } from './found';
import { hashtags } from './hashtags';

/** Up to so many chats are part of the full-text query. */
const MOST_NAMED = 200;

/** A `GLOB` pattern that finds all texts with emoji, and some others. */
const HAS_EMOJI = '*[©®\u203C-\u{1FBFF}]*';

/**
 * The order matters: `tags` has to exist before tags are added, and `found_by` has to be in place
 * before the last step fills it.
 */
const steps: Step[] = [
  `${wordIndex('messages', ['text', 'chat_id'])}
   CREATE TABLE tags (
     chat_id INTEGER NOT NULL,
     tag TEXT NOT NULL,
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     PRIMARY KEY (chat_id, tag, message_id)
   ) WITHOUT ROWID;
   CREATE INDEX tags_by_message ON tags (message_id);`,
  (db) => {
    // The `LIKE` only spares `tagsOf` the texts without a `#`; what counts as a tag is decided
    // there.
    for (const { id, chat_id, text } of db.all<MessageRow>`SELECT id, chat_id, text FROM messages WHERE text LIKE '%#%'`)
      for (const tag of tagsOf(text)) db.add('tags', { chat_id, tag, message_id: id });
  },
  widerWordIndex('messages', ['text', 'chat_id'], 'found_by'),
  (db) => {
    // Plain text without emoji is passed over, since it has no file name or the like to be found
    // by. The pattern may match too much, which does no harm: `foundBy` then gives null and the
    // row stays as it is.
    for (const message of db.all<MessageRow>`SELECT * FROM messages WHERE type <> 'text' OR text GLOB ${HAS_EMOJI}`) {
      const found_by = foundBy(message);
      if (found_by) db.run`UPDATE messages SET found_by = ${found_by} WHERE id = ${message.id}`;
    }
  },
];

const asked = (query: URLSearchParams): string => (query.get('q') ?? '').trim();

function start(service: Service): void {
  const { db, events, routes } = service;

  hashtags(service);

  events.on('worded', (message) => {
    const found_by = foundBy(message);
    // `IS NOT` also compares nulls. With `<>`, a message whose `found_by` is still null would
    // never get its first value. An unchanged value causes no write.
    db.run`UPDATE messages SET found_by = ${found_by} WHERE id = ${message.id} AND found_by IS NOT ${found_by}`;
  });

  routes.on('GET /api/users/search', ({ me, query }) => {
    const q = folded(bare(asked(query)));
    const isCalledSo = calledSo(service, me.id, q);
    if (!isCalledSo) return [];
    // People who have blocked the reader don't appear, nor does the reader.
    const found = db.all<UserRow>`
      SELECT * FROM users
      WHERE ${isCalledSo} AND users.id <> ${me.id}
        AND NOT EXISTS (SELECT 1 FROM blocks WHERE blocked_by = users.id AND user_id = ${me.id})
      LIMIT 500`;
    const begins = ({ name, username }: UserRow) => folded(name).startsWith(q) || folded(username).startsWith(q);
    // The difference is -1 when only `a` begins with the query, which moves it up. The sort is
    // stable, so within both groups the order of the query stays. Ranking covers the 500 rows
    // fetched, before the page is cut.
    const best = found.sort((a, b) => Number(begins(b)) - Number(begins(a)));
    return best.slice(0, PER_PAGE.found).map((user) => userFor(service, user, me.id));
  });

  /** Public groups and channels, the largest first. Without a query, all of them. */
  routes.on('GET /api/chats/search', ({ me, query }) => {
    const q = asked(query);
    const words = anyWith(q);
    // A query that yields no words must stop here, or it would count as no query below and list
    // all public chats.
    if (q && !words) return [];
    // Size is the stored `audience`, if there is one, plus the real number of members.
    const found = db.all<ChatRow>`
      SELECT * FROM chats
      WHERE is_public AND (${!words} OR id IN (SELECT rowid FROM chats_words WHERE chats_words MATCH ${words ?? '""'}))
      ORDER BY coalesce(audience, 0) + (SELECT count(*) FROM members WHERE chat_id = chats.id) DESC
      LIMIT ${PER_PAGE.found}`;
    return found.map((chat) => chatFor(service, chat, me.id));
  });

  /** A page of the messages that somebody finds in these chats, newest first. */
  const find = (me: UserRow, q: string, chats: number[], before = Number.MAX_SAFE_INTEGER): MessageRow[] => {
    const words = anyWith([q, ...emojiWords(q)].join(' '), 'text');
    // Without chats, the condition built below would have empty parentheses.
    if (!words || !chats.length) return [];
    // Each chat in the query makes the index slower. With many, the rows are filtered afterwards instead.
    const here = chats.length > MOST_NAMED ? '' : ` AND chat_id : (${chats.map((id) => `"${id}"`).join(' OR ')})`;
    // For the chats 5 and 7, `here` is ` AND chat_id : ("5" OR "7")`, and the index does the
    // filtering. Above the limit it is empty, and the `json_each` list does it instead. Encrypted
    // messages are left out because their text is only an envelope.
    return db.all<MessageRow>`
      SELECT messages.* FROM messages_words
      JOIN messages ON messages.id = messages_words.rowid
      JOIN members ON members.chat_id = messages.chat_id AND members.user_id = ${me.id}
      WHERE messages_words MATCH ${words + here}
        AND (${!!here} OR messages.chat_id IN (SELECT value FROM json_each(${chats})))
        AND messages_words.rowid < ${before} AND messages.type NOT IN ('system', 'enc') AND ${visibleIn(service, me.id, chats)}
      ORDER BY messages_words.rowid DESC
      LIMIT ${PER_PAGE.found}`;
  };

  routes.on('GET /api/search/messages', ({ me, query }): FoundMessage[] => {
    const q = asked(query);
    if (!isSearched(q)) return [];
    // Hidden and locked chats are dropped before the search, so their messages can't use up places
    // on the page.
    const chats = db.values<number>`SELECT chat_id FROM members WHERE user_id = ${me.id} AND ${open(query)}`;
    return find(me, q, chats).map((message) => foundFor(service, message, me.id));
  });

  routes.on('GET /api/chats/:id/search', ({ me, id, query }) => {
    ownChat(service, id, me);
    const before = check.number(query.get('before'), Number.MAX_SAFE_INTEGER);
    return find(me, asked(query), [id], before).map((message) => messageFor(service, message, me.id));
  });

  // A user comes before a chat if both could answer to the name. `refuse` ends the call, so `chat`
  // is set below it.
  routes.on('GET /api/resolve/:name', ({ me, name }) => {
    const user = userByName(db, name);
    if (user) return { kind: 'user', user: userFor(service, user, me.id) };
    const chat = chatByName(db, name) ?? refuse(404, `Имени @${bare(name)} никто не занял`);
    return { kind: 'chat', chat: chatFor(service, chat, me.id) };
  });
}

export default { needs: ['messages'], steps, start } satisfies Area;
