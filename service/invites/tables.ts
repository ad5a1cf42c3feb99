/*
 * Describes the rows of invitation links and join requests, and the steps that create their
 * tables.
 */
import type { Step } from '../base/steps';

export interface InviteRow {
  code: string;
  chat_id: number;
  /**
   * Marks the primary link, which mainOf makes when a chat has none.
   */
  main?: boolean;
  name: string;
  uses: number;
  /**
   * 0 means no limit.
   */
  max_uses: number;
  /**
   * In milliseconds, like Date.now(). Without it the link doesn't expire by time.
   */
  expires_at?: number;
  approval?: boolean;
  /** Who has made it. The link only works while they have the right to invite. */
  by_id?: number;
}

/**
 * One per person and chat, by the primary key. The code isn't a foreign key, so a request outlasts
 * the link it came by.
 */
export interface RequestRow {
  chat_id: number;
  user_id: number;
  /** The link that they used. */
  code: string;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    invites: InviteRow;
    join_requests: RequestRow;
  }
}

/**
 * The order matters: the later steps alter and index tables that the first creates. Links from
 * before by_id was added have none.
 */
export const steps: Step[] = [
  `CREATE TABLE invites (
     code TEXT PRIMARY KEY,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     main BOOL,
     name TEXT NOT NULL,
     uses INTEGER NOT NULL,
     max_uses INTEGER NOT NULL,
     expires_at INTEGER,
     approval BOOL
   );
   CREATE INDEX invites_by_chat ON invites (chat_id);
   CREATE TABLE join_requests (
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     code TEXT NOT NULL,
     created_at INTEGER NOT NULL,
     PRIMARY KEY (chat_id, user_id)
   ) WITHOUT ROWID;`,
  'ALTER TABLE invites ADD COLUMN by_id INTEGER',
  'CREATE INDEX join_requests_by_user ON join_requests (user_id)',
];
