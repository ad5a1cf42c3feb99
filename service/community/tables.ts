import type { Step } from '../base/steps';

/** Somebody who is banned from a chat. */
export interface BanRow {
  chat_id: number;
  user_id: number;
  /** Who has banned them, and why. */
  by_id?: number;
  reason?: string;
}

declare module '../base/database' {
  interface Tables {
    bans: BanRow;
  }
}

declare module '../chats/tables' {
  interface ChatRow {
    /** A picture or video at the top of the chat's page. */
    banner?: string | null;
    avatar_video?: string | null;
    /** Slow mode: how many seconds members wait between two messages. */
    slow_mode?: number | null;
    voice_room?: boolean;
    /** Whether a public channel can be read on the web without an account. True by default. */
    web_preview?: boolean;
  }
}

export const steps: Step[] = [
  `ALTER TABLE chats ADD COLUMN banner TEXT;
   ALTER TABLE chats ADD COLUMN avatar_video TEXT;
   ALTER TABLE chats ADD COLUMN slow_mode INTEGER;
   ALTER TABLE chats ADD COLUMN voice_room BOOL;
   ALTER TABLE members ADD COLUMN wrote_at INTEGER;
   CREATE TABLE bans (
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     PRIMARY KEY (chat_id, user_id)
   ) WITHOUT ROWID;`,
  `ALTER TABLE members DROP COLUMN wrote_at;
   ALTER TABLE bans ADD COLUMN by_id INTEGER;
   ALTER TABLE bans ADD COLUMN reason TEXT;
   CREATE TABLE audit (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     action TEXT NOT NULL,
     actor_id INTEGER,
     target_id INTEGER,
     target TEXT,
     details JSON,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX audit_by_chat ON audit (chat_id, id);`,
  'ALTER TABLE chats ADD COLUMN web_preview BOOL',
  'ALTER TABLE audit ADD COLUMN topic_id INTEGER',
  'CREATE INDEX bans_by_user ON bans (user_id)',
];
