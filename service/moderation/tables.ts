import type { Reason } from '#common/people/reasons';
import type { Reported } from '#common/records/moderation';
import type { Step } from '../base/steps';

export interface ReportRow {
  id: number;
  /** The reporter. */
  user_id: number;
  kind: Reported;
  /** The id of the message, post, person or chat. */
  target_id: number;
  /** The person responsible, and the chat where it is. */
  about_id?: number;
  chat_id?: number;
  reason: Reason;
  comment?: string;
  /** How it looked then: it may be edited or deleted before the staff decides. */
  snapshot: object;
  created_at: number;
  status: 'open' | 'resolved' | 'rejected';
  /** What the staff did about it. */
  action?: string;
}

/** Until when somebody can't write in a group. */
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
