import type { FeedSuggestions } from '../../www/app/core/types';
import type { Service } from '../base/service';
import { joinChat } from '../chats/joining';
import { countMembers } from '../chats/records';
import type { ChatRow } from '../chats/tables';
import { isBlocked } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';
import { friendsOf } from './pages';
import { mayRead, postFor } from './records';
import type { PostRow } from './tables';

const MOST = 12;
const TRENDING = 5;
const WEEK = 7 * 86_400_000;

/** Channels, people and posts that somebody may not know yet. */
export function suggestions(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/feed/suggestions', ({ me }): FeedSuggestions => {
    const channels = db.all<ChatRow>`
      SELECT * FROM chats
      WHERE is_public AND type = 'channel' AND NOT EXISTS (SELECT 1 FROM members WHERE chat_id = chats.id AND user_id = ${me.id})
      ORDER BY coalesce(audience, 0) + (SELECT count(*) FROM members WHERE chat_id = chats.id) DESC LIMIT ${MOST}`;
    const people = db.all<UserRow & { mutual: number }>`
      SELECT users.*, (
        SELECT count(*) FROM friends
        WHERE accepted AND users.id IN (asked_by, friends.user_id)
          AND CASE asked_by WHEN users.id THEN friends.user_id ELSE asked_by END IN (${friendsOf(me.id)})
      ) AS mutual FROM users
      WHERE is_bot IS NOT TRUE AND id <> ${me.id}
        AND NOT EXISTS (SELECT 1 FROM friends WHERE users.id IN (asked_by, user_id) AND ${me.id} IN (asked_by, user_id))
      ORDER BY mutual DESC, last_seen DESC LIMIT ${MOST}`;
    const trending = db.all<PostRow>`
      SELECT posts.* FROM posts WHERE created_at > ${Date.now() - WEEK}
      ORDER BY (SELECT count(*) FROM post_likes WHERE post_id = posts.id) + (SELECT count(*) FROM post_comments WHERE post_id = posts.id) DESC, id DESC
      LIMIT ${4 * TRENDING}`;
    return {
      channels: channels.map((chat) => {
        const { id, title, avatar = null, color, verified } = chat;
        return { id, title, avatar, color, verified, members: countMembers(service, chat) };
      }),
      people: people
        .filter(({ id }) => !isBlocked(service, me.id, id) && !isBlocked(service, id, me.id))
        .map(({ mutual, ...user }) => ({ ...userFor(service, user, me.id), mutual })),
      trending: trending
        .filter(({ user_id }) => mayRead(service, user_id, me.id))
        .slice(0, TRENDING)
        .map((post) => postFor(service, post, me.id)),
    };
  });

  routes.on('POST /api/feed/channel/:id/join', ({ me, id }) => void joinChat(service, id, me));
}
