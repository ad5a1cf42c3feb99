import type { Overwrites, ServerChannel, ServerRules } from '#common/records/server';
import type { ChatRole, ChatType, RightMap, Role, Topic } from '#common/types';
import { sql } from '../base/sql';
import type { Step } from '../base/steps';
import { wordIndex } from '../base/words';

export interface ChatRow {
  id: number;
  type: ChatType;
  /** Empty in private chats, which are called after the other person. */
  title: string;
  /** Identifies a private or secret chat: see `pairOf` and `secretPairOf`. */
  pair?: string;
  username?: string | null;
  description?: string;
  avatar?: string | null;
  color?: number;
  is_public?: boolean;
  /** The saved messages: somebody's private chat with themselves. */
  saved?: boolean;
  verified?: boolean;
  pinned_id?: number | null;
  /** Followers outside this service. */
  audience?: number;
  /** What members may do, where it differs from the default. */
  perms?: RightMap;
  /** Whether messages stand in topics. Undefined if they never did. */
  forum?: boolean;
  /** The topics are channels. */
  server?: boolean;
  /** Changes to the general topic, which has no row. */
  general?: TopicFields;
  categories?: Category[];
  rules?: ServerRules;
  /** A level of `VERIFY_LEVELS`. */
  verification?: number;
}

export interface Category {
  name: string;
  overwrites?: Overwrites;
}

/** The settings of a topic. */
export type TopicFields = Partial<
  Pick<Topic, 'icon' | 'color' | 'closed' | 'pinned'> &
    Pick<
      ServerChannel,
      'title' | 'about' | 'kind' | 'category' | 'position' | 'slowmode' | 'user_limit' | 'nsfw' | 'overwrites' | 'voice_status'
    >
>;

/** A topic of a group, or a channel of a server. */
export interface TopicRow extends TopicFields {
  id: number;
  chat_id: number;
  title: string;
  created_by?: number;
}

/** What a member keeps for each topic. */
export interface TopicPlaceRow {
  chat_id: number;
  topic_id: number;
  user_id: number;
  /** The last message that they have read there. */
  read?: number;
  muted?: boolean;
  /** When they last wrote there, for slow mode. */
  wrote_at?: number;
}

export interface RoleRow extends Pick<Role, 'id' | 'name' | 'color' | 'icon'> {
  chat_id: number;
  perms: RightMap;
  /** Members with this role stand under its name in the list. */
  hoist?: boolean;
  mentionable?: boolean;
  /** 1 is the most senior. */
  position: number;
}

/** Somebody's membership in a chat. */
export interface MemberRow {
  chat_id: number;
  user_id: number;
  role: ChatRole;
  /** The last message that they have read. */
  read: number;
  /** They have cleared the history up to this message. */
  cleared?: number;
  /** They have deleted the chat from their list. A new message brings it back. */
  away?: boolean;
  pinned?: number;
  archived?: boolean;
  muted?: boolean;
  /** The rights of an administrator, if they aren't the usual ones. */
  rights?: RightMap;
  admin_title?: string | null;
  role_ids?: number[];
  nick?: string | null;
  joined_at?: number;
  /** They still have to accept the rules. */
  newcomer?: boolean;
  /** A bot that got its place or its rights from its owner: it can never do more than they can. */
  by_owner?: boolean;
}

declare module '../base/database' {
  interface Tables {
    chats: ChatRow;
    members: MemberRow;
    topics: TopicRow;
    topic_places: TopicPlaceRow;
    roles: RoleRow;
  }
}

/** Sorts owners first, then administrators. */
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
  `ALTER TABLE chats ADD COLUMN perms JSON;
   ALTER TABLE chats ADD COLUMN forum BOOL;
   ALTER TABLE chats ADD COLUMN server BOOL;
   ALTER TABLE chats ADD COLUMN general JSON;
   ALTER TABLE chats ADD COLUMN categories JSON;
   ALTER TABLE chats ADD COLUMN rules JSON;
   ALTER TABLE chats ADD COLUMN verification INTEGER;
   ALTER TABLE members ADD COLUMN rights JSON;
   ALTER TABLE members ADD COLUMN admin_title TEXT;
   ALTER TABLE members ADD COLUMN role_ids JSON;
   ALTER TABLE members ADD COLUMN nick TEXT;
   ALTER TABLE members ADD COLUMN joined_at INTEGER;
   ALTER TABLE members ADD COLUMN newcomer BOOL;
   CREATE TABLE roles (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     name TEXT NOT NULL,
     color TEXT,
     icon TEXT,
     perms JSON NOT NULL,
     hoist BOOL,
     mentionable BOOL,
     position INTEGER NOT NULL
   );
   CREATE INDEX roles_by_chat ON roles (chat_id, position);
   CREATE TABLE topics (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     title TEXT NOT NULL,
     icon TEXT,
     color INTEGER,
     created_by INTEGER,
     closed BOOL,
     pinned BOOL,
     about TEXT,
     kind TEXT,
     category TEXT,
     position INTEGER,
     slowmode INTEGER,
     user_limit INTEGER,
     nsfw BOOL,
     overwrites JSON,
     voice_status TEXT
   );
   CREATE INDEX topics_by_chat ON topics (chat_id, position, id);
   CREATE TABLE topic_places (
     chat_id INTEGER NOT NULL,
     user_id INTEGER NOT NULL,
     topic_id INTEGER NOT NULL,
     read INTEGER,
     muted BOOL,
     wrote_at INTEGER,
     PRIMARY KEY (chat_id, user_id, topic_id),
     FOREIGN KEY (chat_id, user_id) REFERENCES members ON DELETE CASCADE
   ) WITHOUT ROWID;
   CREATE INDEX topic_places_by_topic ON topic_places (topic_id) WHERE topic_id;`,
  'CREATE INDEX topic_places_by_read ON topic_places (chat_id, topic_id, read)',
  'ALTER TABLE members ADD COLUMN by_owner BOOL',
  'CREATE TABLE rights_since (name TEXT PRIMARY KEY, at INTEGER NOT NULL) WITHOUT ROWID',
  'UPDATE members SET newcomer = NULL WHERE newcomer AND user_id IN (SELECT id FROM users WHERE is_bot)',
];
