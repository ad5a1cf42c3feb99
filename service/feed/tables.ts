/*
 * Declares the rows of the feed's tables and the SQL steps that build them. The interfaces give
 * the shapes, and the module declaration adds them to `Tables` under the table names that `db`
 * calls use. The steps change the same tables one after another, so they depend on their order:
 * the third drops columns that the first two add.
 */
import type { PostMedia } from '#common/types';
import type { Step } from '../base/steps';

export interface PostRow {
  id: number;
  user_id: number;
  text: string;
  media: PostMedia[];
  /** The reposted message. */
  source_id?: number | null;
  created_at: number;
}

/** A like or a view. */
interface PostMark {
  post_id: number;
  user_id: number;
}

/**
 * Shares `post_id` and `user_id` with the marks but has its own `id`, so one person can comment on
 * a post many times.
 */
export interface PostCommentRow extends PostMark {
  id: number;
  text: string;
  created_at: number;
}

/** The common order of posts and channel messages. Each row has either `post_id` or `message_id`. */
export interface FeedRow {
  /**
   * Assigned in order of insertion, which makes it the place in the common order.
   */
  id: number;
  post_id?: number;
  message_id?: number;
}

declare module '../base/database' {
  interface Tables {
    posts: PostRow;
    post_likes: PostMark;
    post_views: PostMark;
    post_comments: PostCommentRow;
    post_tags: { tag: string; post_id: number };
    feed: FeedRow;
    /**
     * Holds messages only; views of posts are in `post_views`.
     */
    feed_seen: { message_id: number; user_id: number };
  }
}

/**
 * The key allows one mark per person and post. It begins with `post_id`, so it serves counts by
 * post, while lookups by user need the indexes of the last step.
 */
const marks = (name: string): string => `
   CREATE TABLE ${name} (
     post_id INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     PRIMARY KEY (post_id, user_id)
   ) WITHOUT ROWID;`;

/**
 * Deleting a post takes its marks, comments, tags and feed row with it, but deleting a reposted
 * message merely empties `source_id`. The first step ends by filling `feed` with the channel
 * messages that exist, by id and without system ones. In the third, each index goes before its
 * column, as SQLite refuses to drop an indexed column.
 */
export const steps: Step[] = [
  `CREATE TABLE posts (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     text TEXT NOT NULL,
     media JSON NOT NULL,
     source_id INTEGER REFERENCES messages ON DELETE SET NULL,
     created_at INTEGER NOT NULL,
     key TEXT
   );
   CREATE INDEX posts_by_user ON posts (user_id, id);
   CREATE INDEX posts_by_time ON posts (created_at);
   CREATE UNIQUE INDEX posts_by_key ON posts (user_id, key) WHERE key IS NOT NULL;
   CREATE INDEX posts_by_source ON posts (source_id) WHERE source_id IS NOT NULL;
   ${marks('post_likes')}${marks('post_views')}
   CREATE TABLE post_comments (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     post_id INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     text TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX post_comments_by_post ON post_comments (post_id);
   CREATE TABLE post_tags (
     tag TEXT NOT NULL,
     post_id INTEGER NOT NULL REFERENCES posts ON DELETE CASCADE,
     PRIMARY KEY (tag, post_id)
   ) WITHOUT ROWID;
   CREATE INDEX post_tags_by_post ON post_tags (post_id);
   CREATE TABLE feed (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     post_id INTEGER UNIQUE REFERENCES posts ON DELETE CASCADE,
     message_id INTEGER UNIQUE REFERENCES messages ON DELETE CASCADE
   );
   CREATE TABLE feed_seen (
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     PRIMARY KEY (message_id, user_id)
   ) WITHOUT ROWID;
   INSERT INTO feed (message_id)
     SELECT messages.id FROM messages JOIN chats ON chats.id = messages.chat_id AND chats.type = 'channel'
     WHERE messages.type <> 'system' ORDER BY messages.id;`,
  `ALTER TABLE post_comments ADD COLUMN key TEXT;
   CREATE UNIQUE INDEX post_comments_by_key ON post_comments (post_id, user_id, key) WHERE key IS NOT NULL;`,
  `DROP INDEX posts_by_key;
   ALTER TABLE posts DROP COLUMN key;
   DROP INDEX post_comments_by_key;
   ALTER TABLE post_comments DROP COLUMN key;`,
  // For closing an account.
  `CREATE INDEX post_likes_by_user ON post_likes (user_id);
   CREATE INDEX post_views_by_user ON post_views (user_id);
   CREATE INDEX post_comments_by_user ON post_comments (user_id);
   CREATE INDEX feed_seen_by_user ON feed_seen (user_id);`,
];
