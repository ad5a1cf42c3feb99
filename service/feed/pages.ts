/*
 * Serves the feeds page by page from one table, whose rows each point to a person's post or a
 * channel's message. A tab only adds a condition to the query; whether the reader may see an entry
 * is decided afterwards, row by row, so a page may take several queries. The same code puts new
 * channel messages into the table and counts views made in the feed.
 */
import type { ChannelPost, FeedPage, Post } from '#common/types';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { friendsIn } from '../people/friendship';
import type { UserRow } from '../people/tables';
import { channelPostFor } from './channelposts';
import { mayRead, postFor } from './records';
import type { FeedRow } from './tables';

/**
 * Both the most items in an answer and the rows read by one query. The check for the end of the
 * feed relies on the latter.
 */
const PAGE = 20;

/** The condition of each feed. */
const TABS: Record<string, (me: number) => Sql> = {
  foryou: () => sql`TRUE`,
  following: (me) => sql`${ofChannels(me)} OR EXISTS (
    SELECT 1 FROM posts WHERE id = post_id AND (user_id = ${me} OR user_id IN (${friendsIn(me)})))`,
  channels: (me) => ofChannels(me),
};

/**
 * Here message_id is the column of the feed row in the surrounding query. For a person's post it
 * matches no message, so the condition is false.
 */
const ofChannels = (me: number): Sql => sql`EXISTS (
  SELECT 1 FROM messages JOIN members ON members.chat_id = messages.chat_id AND members.user_id = ${me}
  WHERE messages.id = message_id)`;

/** Requests for a page of a feed. */
export function pages(service: Service): void {
  const { db, events, routes } = service;

  // Gives null for an entry whose source is gone or that this reader may not see, and the caller
  // then skips it.
  const shown = ({ post_id, message_id }: FeedRow, me: UserRow, authors: Map<number, boolean>): Post | ChannelPost | null => {
    const post = db.get('posts', post_id);
    if (post) {
      const may = authors.get(post.user_id) ?? mayRead(service, post.user_id, me.id);
      authors.set(post.user_id, may);
      if (!may) return null;
      db.put('post_views', { post_id: post.id, user_id: me.id });
      return postFor(service, post, me.id);
    }
    const message = db.get('messages', message_id);
    return message ? channelPostFor(service, message, me.id) : null;
  };

  routes.on('GET /api/feed', ({ me, query }): FeedPage => {
    const taken = TABS[check.oneOf(query.get('tab'), Object.keys(TABS), 'Лента')](me.id);
    // Without a cursor the largest safe integer stands in, so the first page starts at the newest
    // row.
    let cursor = check.number(query.get('cursor'), Number.MAX_SAFE_INTEGER);
    const items: FeedPage['items'] = [];
    // Checked once for each author: a closed profile may have thousands of posts in a row.
    const authors = new Map<number, boolean>();
    // If 5 of 20 rows can't be shown, 15 items are ready and the next 20 rows are read, until five
    // more are found.
    for (;;) {
      const rows = db.all<FeedRow>`SELECT * FROM feed WHERE id < ${cursor} AND (${taken}) ORDER BY id DESC LIMIT ${PAGE}`;
      for (const row of rows) {
        cursor = row.id;
        const item = shown(row, me, authors);
        // The cursor already stands on this row, so the next page starts right below it, and rows
        // that were read but not reached aren't lost.
        if (item && items.push(item) === PAGE) return { items, cursor, end: false };
      }
      // A query that comes back short has reached the oldest row. A full one may have more behind
      // it, even if nothing in it could be shown.
      if (rows.length < PAGE) return { items, cursor: null, end: true };
    }
  });

  events.on('posted', ({ chat, message }) => {
    if (chat.type === 'channel' && message.type !== 'system') db.add('feed', { message_id: message.id });
  });

  routes.on('POST /api/feed/seen', ({ me, body }) => {
    for (const message_id of check.ids(body.msgs, 'Публикации', 500))
      if (db.get('feed', db.number`SELECT id FROM feed WHERE message_id = ${message_id}`))
        db.put('feed_seen', { message_id, user_id: me.id });
  });

  // A view in the feed only counts if the reader hasn't also read the message in the channel.
  events.on('message record', ({ record, message }) => {
    // Messages that don't count views have none here, and adding to undefined would give NaN.
    if (record.views === undefined) return;
    record.views += db.number`
      SELECT count(*) FROM feed_seen WHERE message_id = ${message.id} AND NOT EXISTS (
        SELECT 1 FROM members WHERE chat_id = ${message.chat_id} AND members.user_id = feed_seen.user_id AND read >= ${message.id})`;
  });
}
