/*
 * Keeps the comments under the posts of channels: lists, adds and deletes them on request, and
 * stores their number on the row of the post. The routes find the post behind a comment first and
 * judge access by it, not by the comment alone. Adding, deleting and the erasing of a leaving
 * user's comments then go through one recount, which writes the number to the post and announces
 * it to the chat. The seed fills the same rows directly, without the routes.
 */
import { LENGTHS } from '#common/limits';
import type { Comment } from '#common/records/comments';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { ownChat } from '../chats/access';
import { tellChat } from '../chats/members';
import { may } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { seenMessage } from '../messages/access';
import type { MessageRow } from '../messages/tables';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';

/** Comments under the posts of channels. */

interface CommentRow {
  id: number;
  message_id: number;
  user_id: number;
  text: string;
  created_at: number;
}

/**
 * Merging into Tables gives calls such as db.get('comments', id) the type of the row.
 */
declare module '../base/database' {
  interface Tables {
    comments: CommentRow;
  }
}

declare module '../messages/tables' {
  interface MessageRow {
    /** The number of comments. */
    comments?: number;
  }
}

/**
 * The steps depend on their order: the third undoes the second, and drops the index before the
 * column because SQLite refuses to drop a column that an index still uses.
 */
const steps: Step[] = [
  `ALTER TABLE messages ADD COLUMN comments INTEGER;
   CREATE TABLE comments (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     text TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX comments_by_message ON comments (message_id);`,
  `ALTER TABLE comments ADD COLUMN key TEXT;
   CREATE UNIQUE INDEX comments_by_key ON comments (message_id, user_id, key) WHERE key IS NOT NULL;`,
  `DROP INDEX comments_by_key;
   ALTER TABLE comments DROP COLUMN key;`,
  'CREATE INDEX comments_by_user ON comments (user_id)',
];

/**
 * Counts the rows afresh instead of adding or subtracting one, so it has to be called after the
 * rows have changed. An outdated number in the given post does no harm.
 */
function count(service: Service, post: MessageRow): void {
  const { db } = service;
  const { id, chat_id } = post;
  const comments = db.number`SELECT count(*) FROM comments WHERE message_id = ${id}`;
  db.change('messages', post, { comments });
  tellChat(service, chat_id, 'comments', { chat_id, id, count: comments });
}

/** Deletes all comments of a user, and returns how many. */
export function eraseComments(service: Service, userId: number): number {
  const { db } = service;
  // The posts must be read before the deletion, as they are found through the very rows that go. A
  // post comes once however many comments the user left there, so three comments under one post
  // lead to one recount.
  const posts = db.all<MessageRow>`SELECT * FROM messages WHERE id IN (SELECT message_id FROM comments WHERE user_id = ${userId})`;
  const erased = db.run`DELETE FROM comments WHERE user_id = ${userId}`;
  for (const post of posts) count(service, post);
  return erased;
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  const mayModerate = (chatId: number, me: UserRow): boolean =>
    may(service, db.get('chats', chatId) as ChatRow, db.get('members', chatId, me.id), 'delete_messages');
  // Gate of the three routes: passes on messages of channels only, and refuses system messages
  // with 400.
  const postOf = (id: number, me: UserRow): MessageRow => {
    const { message, chat } = seenMessage(service, id, me);
    return chat.type === 'channel' && message.type !== 'system' ? message : refuse(400, 'Комментарии бывают у публикаций каналов');
  };
  const found = (id: number): CommentRow => db.get('comments', id) ?? refuse(404, 'Комментарий не найден');
  const commentFor = ({ id, text, created_at, user_id }: CommentRow, me: UserRow): Comment => ({
    id,
    text,
    created_at,
    user: faceOf(service, db.get('users', user_id) as UserRow, me.id),
  });

  // The id in the query comes out of postOf, so the reader's access is checked before any comment
  // is read. Ids grow with each insertion, so their order is the order of writing.
  routes.on('GET /api/messages/:id/comments', ({ me, id }) =>
    db.all<CommentRow>`SELECT * FROM comments WHERE message_id = ${postOf(id, me).id} ORDER BY id`.map((comment) =>
      commentFor(comment, me),
    ),
  );

  // Returns just the id. The answer is made by the other function given to routes.keyed, which
  // reads the comment back and gives 404 if it has gone.
  const write = ({ me, id, body }: OwnCall & { id: number }): number => {
    const post = postOf(id, me);
    ownChat(service, post.chat_id, me);
    const text = check.text(body.text, 'Комментарий', LENGTHS.comment, 1);
    const comment = db.add('comments', { message_id: post.id, user_id: me.id, text, created_at: Date.now() });
    count(service, post);
    const { chat_id, sender_id } = post;
    // A post can lack a sender, and writers aren't notified of comments on their own posts. The
    // face is made as the receiver sees it.
    if (sender_id && sender_id !== me.id)
      realtime.send([sender_id], 'notify', { kind: 'comment', user: faceOf(service, me, sender_id), text, chat_id });
    return comment.id;
  };
  routes.keyed('POST /api/messages/:id/comments', write, (id, { me }) => commentFor(found(id), me));

  routes.on('DELETE /api/message-comments/:id', ({ me, id }) => {
    const comment = found(id);
    // Comes before the question of whose comment it is, so even one's own can be deleted only
    // while postOf lets the post through.
    const post = postOf(comment.message_id, me);
    if (comment.user_id !== me.id && !mayModerate(post.chat_id, me)) refuse(403, 'Удалить можно только свой комментарий');
    db.delete('comments', id);
    count(service, post);
  });

  // Deleting the user's row alone would take the comments along by the cascade, but leave the
  // numbers on the posts too high.
  events.on('leaving', ({ id }) => void eraseComments(service, id));
}

/** Comments of the first data, by the beginning of the post. */
const SEEDED: Record<string, string[]> = {
  'Вопрос к залу': [
    'anya: У меня на балконе. Особенно если забыть снять бельё',
    'gleb: В палатке. Проверено трижды',
    'sonya: Под зонтом с дыркой 😄',
    'timur: Остановка трамвая у сада, там навес железный',
  ],
  'Утром на крышах': ['marina: Это ж мой двор! Я в тумане третья слева', 'lena: Красиво **и** страшно'],
};

export default {
  needs: ['messages'],
  steps,
  start,
  seed(seed) {
    const { db } = seed.service;
    for (const [words, lines] of Object.entries(SEEDED)) {
      const post = db.one<MessageRow>`SELECT * FROM messages WHERE text LIKE ${`${words}%`}`;
      if (!post) continue;
      lines.forEach((line, at) => {
        const [name, text] = line.split(': ');
        // A line is a username and a text split at ': ', so the text mustn't contain that pair
        // itself. The times lie 15 minutes apart: the first comment comes 15 minutes after the
        // post, the fourth an hour after it.
        db.add('comments', { message_id: post.id, user_id: seed.user(name).id, text, created_at: post.created_at + (at + 1) * 900_000 });
      });
      db.change('messages', post, { comments: lines.length });
    }
  },
} satisfies Area;
