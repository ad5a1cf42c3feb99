/*
 * Keeps a table of the tags in each message and answers the routes that count, suggest and search
 * them. The `worded` event rewrites a message's rows in `tags`, and the routes read from there, so
 * they depend on that event coming for each text. A search first turns its scope into a list of
 * chat ids, then joins tags, messages and the reader's membership in one query. The scope `feed`
 * leaves this path early and goes to `taggedPosts`.
 */
import type { TagCount } from '#common/types';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { seenChat } from '../chats/access';
import { taggedPosts } from '../feed/tagged';
import type { MessageRow } from '../messages/tables';
import { tagsOf } from '../messages/tags';
import { visibleIn } from '../messages/visible';
import type { UserRow } from '../people/tables';
import { foundFor, open } from './found';

const PAGE = 30;

interface TagRow {
  tag: string;
  chat_id: number;
  message_id: number;
}

declare module '../base/database' {
  interface Tables {
    tags: TagRow;
  }
}

/**
 * Takes off one leading `#` and folds the case, so ` #Море` becomes `море`. A missing parameter
 * gives an empty tag.
 */
const tagIn = (query: URLSearchParams, name: string): string => (query.get(name) ?? '').trim().replace(/^#/, '').toLowerCase();

export function hashtags(service: Service): void {
  const { db, events, routes } = service;

  events.on('worded', ({ id, chat_id, text }) => {
    // The old rows go first, so a tag that was edited out of the text is no longer found.
    db.run`DELETE FROM tags WHERE message_id = ${id}`;
    for (const tag of tagsOf(text)) db.add('tags', { chat_id, tag, message_id: id });
  });

  const ownChats = (me: UserRow): number[] => db.values`SELECT chat_id FROM members WHERE user_id = ${me.id}`;

  // `begin` is a prefix, written as a range: `мо` takes in `мо` and `море`, but not `мир`. An
  // empty one lets all tags through, which is what `top` uses.
  const popular = (me: UserRow, begin = ''): TagCount[] =>
    db.all<TagCount>`
      SELECT tag, count(*) AS count FROM members
      JOIN tags ON tags.chat_id = members.chat_id AND tag >= ${begin} AND tag < ${`${begin}\u{10ffff}`}
      JOIN messages ON messages.id = tags.message_id
      WHERE members.user_id = ${me.id} AND members.hidden IS NOT TRUE AND members.locked IS NOT TRUE AND ${visibleIn(service, me.id, ownChats(me))}
      GROUP BY tag ORDER BY count(*) DESC, tag LIMIT 20`;
  routes.on('GET /api/hashtags/top', ({ me }) => popular(me));
  routes.on('GET /api/hashtags/suggest', ({ me, query }) => popular(me, tagIn(query, 'q')));

  /** The chats in which a search for a tag looks. */
  const chatsIn = (me: UserRow, scope: 'chat' | 'chats' | 'channels', chatId: number): number[] => {
    // A chat with a price gives an empty list to those who aren't members, so the search finds
    // nothing instead of failing.
    if (scope === 'chat')
      return [seenChat(service, chatId, me).chat]
        .filter((chat) => !chat.sub_price || db.get('members', chat.id, me.id))
        .map(({ id }) => id);
    if (scope === 'chats') return ownChats(me);
    return db.values`
      SELECT id FROM chats
      WHERE is_public AND type = 'channel'
        AND (sub_price IS NULL OR EXISTS (SELECT 1 FROM members WHERE chat_id = chats.id AND user_id = ${me.id}))`;
  };

  /** Messages or posts with a tag, newest first. `next` is the parameter for the next page. */
  routes.on('GET /api/hashtags/search', ({ me, query }) => {
    const scope = check.oneOf(query.get('scope'), ['chat', 'chats', 'channels', 'feed'], 'Где искать');
    const [tag, before] = [tagIn(query, 'tag'), check.number(query.get('before'), Number.MAX_SAFE_INTEGER)];
    if (scope === 'feed') return taggedPosts(service, me, tag, before);
    const chats = chatsIn(me, scope, check.number(query.get('chat_id'), 0));
    // The join to `members` is a left one because channels may be searched by people outside them.
    // Their `hidden` and `locked` are then null, which `IS NOT TRUE` in `open` lets pass. In a
    // single named chat `open` isn't asked at all.
    const found = db.all<MessageRow>`
      SELECT messages.* FROM tags
      JOIN messages ON messages.id = tags.message_id
      LEFT JOIN members ON members.chat_id = tags.chat_id AND members.user_id = ${me.id}
      WHERE tags.chat_id IN (SELECT value FROM json_each(${chats}))
        AND tag = ${tag} AND message_id < ${before} AND (${scope === 'chat'} OR ${open(query)}) AND ${visibleIn(service, me.id, chats)}
      ORDER BY message_id DESC LIMIT ${PAGE}`;
    const items = found.map((message) => foundFor(service, message, me.id));
    // A full page gives its last id, and `before` excludes that id itself. With exactly 30 hits
    // there is a `next`, and the page behind it is empty.
    return { items, next: items.length === PAGE ? items.at(-1)?.id : null };
  });
}
