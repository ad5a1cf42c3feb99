import type { Step } from '../base/steps';

/** An opened mini-app. What its page sends goes to the bot. */
interface OpeningRow {
  id: string;
  user_id: number;
  bot_id: number;
  /** The text of the keyboard button that has opened it. Only such a page can send data. */
  button?: string;
  at: number;
}

declare module '../base/database' {
  interface Tables {
    app_openings: OpeningRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE app_openings (
     id TEXT PRIMARY KEY,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     bot_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     button TEXT,
     at INTEGER NOT NULL
   ) WITHOUT ROWID;
   CREATE INDEX app_openings_by_time ON app_openings (at);
   CREATE INDEX app_openings_by_user ON app_openings (user_id);
   CREATE INDEX app_openings_by_bot ON app_openings (bot_id);`,
  'CREATE INDEX messages_with_buttons ON messages (chat_id) WHERE reply_markup IS NOT NULL',
];
