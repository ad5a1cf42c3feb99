import type { ChatRole, ChatType } from '../../www/app/core/types';
import { sql } from '../base/sql';
import type { Step } from '../base/steps';
import { wordIndex } from '../base/words';

export interface ChatRow {
  id: number;
  type: ChatType;
  /** Empty in private chats: each side sees the other's name. */
  title: string;
  /** The two people of a private chat, the lower number first; of a secret one, after the word "secret". */
  pair?: string;
  username?: string | null;
  description?: string;
  avatar?: string | null;
  color?: number;
  is_public?: boolean;
  /** The private chat of somebody with themselves. */
  saved?: boolean;
  verified?: boolean;
  pinned_id?: number | null;
  /** Followers without an account here. */
  audience?: number;
}

/** Somebody's place in a chat. */
export interface MemberRow {
  chat_id: number;
  user_id: number;
  role: ChatRole;
  /** The last message that they have read. */
  read: number;
  /** Messages up to this one are gone for them. */
  cleared?: number;
  /** They deleted the chat from their list; a new message brings it back. */
  away?: boolean;
  pinned?: number;
  archived?: boolean;
  muted?: boolean;
}

declare module '../base/database' {
  interface Tables {
    chats: ChatRow;
    members: MemberRow;
  }
}

/** The owner comes first, then the administrators. */
export const RANK = sql`CASE role WHEN 'owner' THEN 0 WHEN 'admin' THEN 1 ELSE 2 END`;

export const pairOf = (a: number, b: number): string => `${Math.min(a, b)}:${Math.max(a, b)}`;
export const secretPairOf = (a: number, b: number): string => `secret ${pairOf(a, b)}`;

export const steps: Step[] = [
  `CREATE TABLE chats (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     type TEXT NOT NULL,
     title TEXT NOT NULL,
     pair TEXT UNIQUE,
     username TEXT UNIQUE COLLATE NOCASE,
     description TEXT,
     avatar TEXT,
     color INTEGER,
     is_public BOOL,
     saved BOOL,
     verified BOOL,
     pinned_id INTEGER,
     audience INTEGER
   );
   CREATE INDEX chats_public ON chats (id) WHERE is_public;
   CREATE TABLE members (
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     role TEXT NOT NULL,
     read INTEGER NOT NULL DEFAULT 0,
     cleared INTEGER,
     away BOOL,
     pinned INTEGER,
     archived BOOL,
     muted BOOL,
     PRIMARY KEY (chat_id, user_id)
   ) WITHOUT ROWID;
   CREATE INDEX members_by_user ON members (user_id);
   CREATE INDEX members_by_read ON members (chat_id, read);
   CREATE INDEX members_by_rank ON members (chat_id, ${RANK.text}, user_id);
   CREATE INDEX members_not_looking ON members (chat_id) WHERE away OR archived;
   ${wordIndex('chats', ['title', 'username'])}`,
  (db, journal) => {
    if (!journal) return;
    const members = journal.rows<MemberRow & { id: string; mentions?: number[] }>('members');
    const people = new Map<number, number[]>();
    for (const { chat_id, user_id } of members) {
      const known = people.get(chat_id);
      if (known) known.push(user_id);
      else people.set(chat_id, [user_id]);
    }
    for (const row of journal.rows<ChatRow>('chats')) {
      const [first, second = first] = people.get(row.id) ?? [];
      db.add('chats', row.type === 'private' && first ? { ...row, pair: pairOf(first, second) } : row);
    }
    for (const { id: _, mentions: __, ...row } of members) db.add('members', row);
    journal.keepCounting(db, 'chats');
  },
];
