/*
 * Serves suggestions of channels, people and trending posts to one reader, and a route for joining
 * a channel. Queries pick and rank the candidates. For people and posts, more filtering follows in
 * code, so these lists can come out shorter than their limits.
 */
import type { FeedSuggestions } from '#common/types';
import type { Service } from '../base/service';
import { joinChat } from '../chatlist/joining';
import { countMembers } from '../chatlist/records';
import type { ChatRow } from '../chats/tables';
import { mayKnow } from '../friends/mayknow';
import { mayRead, postFor } from './records';
import type { PostRow } from './tables';

const MOST = 12;
const TRENDING = 5;
const WEEK = 7 * 86_400_000;

export function suggestions(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/feed/suggestions', ({ me }): FeedSuggestions => {
    // A channel without an `audience` is ranked by its rows in `members` alone.
    const channels = db.all<ChatRow>`
      SELECT * FROM chats
      WHERE is_public AND type = 'channel' AND NOT EXISTS (SELECT 1 FROM members WHERE chat_id = chats.id AND user_id = ${me.id})
        AND NOT EXISTS (SELECT 1 FROM bans WHERE chat_id = chats.id AND user_id = ${me.id})
      ORDER BY coalesce(audience, 0) + (SELECT count(*) FROM members WHERE chat_id = chats.id) DESC LIMIT ${MOST}`;
    // Takes 20 candidates for 5 places, because `mayRead` can drop some afterwards. With 17
    // unreadable, 3 are left. Ties go to the newer post.
    const trending = db.all<PostRow>`
      SELECT posts.* FROM posts WHERE created_at > ${Date.now() - WEEK}
      ORDER BY (SELECT count(*) FROM post_likes WHERE post_id = posts.id) + (SELECT count(*) FROM post_comments WHERE post_id = posts.id) DESC, id DESC
      LIMIT ${4 * TRENDING}`;
    // `mayKnow` includes people with a pending request. They are filtered out before the cut to
    // 12, so they take up no places.
    return {
      channels: channels.map((chat) => {
        const { id, title, avatar = null, color, verified } = chat;
        return { id, title, avatar, color, verified, members: countMembers(service, chat) };
      }),
      people: mayKnow(service, me)
        .filter(({ friend }) => !friend)
        .slice(0, MOST),
      trending: trending
        .filter(({ user_id }) => mayRead(service, user_id, me.id))
        .slice(0, TRENDING)
        .map((post) => postFor(service, post, me.id)),
    };
  });

  routes.on('POST /api/feed/channel/:id/join', ({ me, id }) => void joinChat(service, id, me));
}
