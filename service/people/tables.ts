/*
 * Defines how people, friendships and blocks are stored, both as row types for the typed database
 * and as the steps that create the tables. The steps build on one another: tables first, then rows
 * copied from a journal, then columns added later, so their order has to stay.
 */
import type { Folder, Me, User } from '#common/types';
import type { Step } from '../base/steps';
import { wordIndex } from '../base/words';

/** A person or a bot. Fields have the names that clients know. */
export interface UserRow
  extends Pick<User, 'avatar' | 'color' | 'is_bot' | 'verified' | 'emoji_status' | 'bio'>,
    Pick<User, 'bot_commands' | 'bot_description'>,
    Pick<Me, 'email' | 'gender' | 'birth_date' | 'twofa' | 'city' | 'privacy'> {
  id: number;
  name: string;
  /**
   * Unique in any letter case, by the column's NOCASE collation.
   */
  username: string;
  /** Salt and hash; bots have none. */
  password?: string;
  /**
   * In milliseconds, 0 when never set.
   */
  last_seen: number;
  folders?: Folder[];
  /** Missing for the oldest accounts. */
  created_at?: number;
}

/** A friendship or a friend request. */
export interface FriendRow {
  /**
   * A pair is stored in one direction, from asker to asked, so a lookup has to try both. The
   * primary key alone doesn't rule out the reverse row.
   */
  asked_by: number;
  user_id: number;
  /**
   * Anything but true means a request that is still waiting.
   */
  accepted?: boolean;
}

export interface BlockRow {
  /**
   * Whoever set the block; `user_id` is the person kept out.
   */
  blocked_by: number;
  user_id: number;
}

declare module '../base/database' {
  interface Tables {
    users: UserRow;
    friends: FriendRow;
    blocks: BlockRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE users (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     username TEXT NOT NULL UNIQUE COLLATE NOCASE,
     name TEXT NOT NULL,
     email TEXT UNIQUE COLLATE NOCASE,
     password TEXT,
     last_seen INTEGER NOT NULL DEFAULT 0,
     avatar TEXT,
     color INTEGER,
     bio TEXT,
     gender TEXT,
     birth_date TEXT,
     emoji_status TEXT,
     verified BOOL,
     twofa BOOL,
     folders JSON,
     is_bot BOOL,
     bot_commands JSON,
     bot_description TEXT
   );
   CREATE TABLE friends (
     asked_by INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     accepted BOOL,
     PRIMARY KEY (asked_by, user_id)
   ) WITHOUT ROWID;
   CREATE INDEX friends_by_user ON friends (user_id);
   CREATE TABLE blocks (
     blocked_by INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     PRIMARY KEY (blocked_by, user_id)
   ) WITHOUT ROWID;
   CREATE INDEX blocks_by_user ON blocks (user_id);
   ${wordIndex('users', ['name', 'username'])}`,
  (db, journal) => {
    // Without a journal there is nothing to carry over, and the tables stay empty.
    if (!journal) return;
    // Users go first, since the rows of the other two tables refer to them.
    for (const row of journal.rows<UserRow>('users')) db.add('users', row);
    for (const { from, to, accepted } of journal.rows<{ from: number; to: number; accepted?: boolean }>('friends'))
      db.add('friends', { asked_by: from, user_id: to, accepted });
    for (const { id } of journal.rows<{ id: string }>('blocks')) {
      // The journal keeps both people in one key: '3:8' means that 3 has blocked 8.
      const [blocked_by, user_id] = id.split(':').map(Number);
      db.add('blocks', { blocked_by, user_id });
    }
    journal.keepCounting(db, 'users');
  },
  `ALTER TABLE users ADD COLUMN city TEXT;
   ALTER TABLE users ADD COLUMN privacy JSON;`,
  'ALTER TABLE users ADD COLUMN created_at INTEGER',
];
