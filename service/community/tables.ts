import type { Step } from '../base/steps';

/** Somebody who was thrown out of a chat for good. */
interface BanRow {
  chat_id: number;
  user_id: number;
}

declare module '../base/database' {
  interface Tables {
    bans: BanRow;
  }
}

declare module '../chats/tables' {
  interface ChatRow {
    /** A picture or video above the page about the chat. */
    banner?: string | null;
    avatar_video?: string | null;
    /** How many seconds members wait between two messages. */
    slow_mode?: number | null;
    voice_room?: boolean;
  }
  interface MemberRow {
    /** When they last wrote, in a chat where they have to wait. */
    wrote_at?: number;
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
];
