import type { Reason } from '#common/people/reasons';
import type { Reported } from '#common/records/moderation';
import type { Step } from '../base/steps';

export interface ReportRow {
  id: number;
  /** Who reported it. */
  user_id: number;
  kind: Reported;
  /** The message, post, person or chat. */
  target_id: number;
  /** Who answers for it, and the chat where it is. */
  about_id?: number;
  chat_id?: number;
  reason: Reason;
  comment?: string;
  /** How it looked then: what is changed or deleted later can still be judged. */
  snapshot: object;
  created_at: number;
  status: 'open' | 'resolved' | 'rejected';
  /** What was done about it. */
  action?: string;
}

/** Somebody may not write in a group until then. */
export interface SilenceRow {
  chat_id: number;
  user_id: number;
  until: number;
}

declare module '../base/database' {
  interface Tables {
    reports: ReportRow;
    silences: SilenceRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE reports (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     kind TEXT NOT NULL,
     target_id INTEGER NOT NULL,
     about_id INTEGER,
     chat_id INTEGER,
     reason TEXT NOT NULL,
     comment TEXT,
     snapshot JSON NOT NULL,
     created_at INTEGER NOT NULL,
     status TEXT NOT NULL
   );
   CREATE INDEX reports_by_user ON reports (user_id, kind, target_id);
   CREATE INDEX reports_by_status ON reports (status, id);
   CREATE TABLE silences (
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     until INTEGER NOT NULL,
     PRIMARY KEY (chat_id, user_id)
   ) WITHOUT ROWID;`,
  `ALTER TABLE reports ADD COLUMN action TEXT;
   CREATE INDEX reports_by_about ON reports (about_id);`,
  'CREATE INDEX silences_by_user ON silences (user_id)',
];
