import type { Step } from '../base/steps';

/** A person's label and note for somebody. */
export interface ContactRow {
  owner_id: number;
  user_id: number;
  name: string;
  note?: string;
}

/** A verified phone number. */
export interface PhoneRow {
  user_id: number;
  /** Digits with the country code. */
  phone: string;
}

/** The SHA-256 of a phone number or email address, by which phone books find somebody. */
export interface TraceRow {
  hash: string;
  user_id: number;
}

declare module '../base/database' {
  interface Tables {
    contacts: ContactRow;
    phones: PhoneRow;
    traces: TraceRow;
  }
}

/** SQLite can't make the hashes, so triggers note in `untraced` whose are out of date. */
const stale = (table: string, when: string, id: string): string => `
  CREATE TRIGGER untraced_${table}_${when.split(' ')[0].toLowerCase()} AFTER ${when} ON ${table}
  BEGIN INSERT OR IGNORE INTO untraced VALUES (${id}); END;`;

export const steps: Step[] = [
  `CREATE TABLE contacts (
     owner_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     name TEXT NOT NULL,
     note TEXT,
     PRIMARY KEY (owner_id, user_id)
   ) WITHOUT ROWID;
   CREATE INDEX contacts_by_user ON contacts (user_id);
   CREATE TABLE phones (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     phone TEXT NOT NULL UNIQUE
   );
   CREATE TABLE traces (
     hash TEXT PRIMARY KEY,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE
   ) WITHOUT ROWID;
   CREATE INDEX traces_by_user ON traces (user_id);
   CREATE TABLE untraced (user_id INTEGER PRIMARY KEY);
   INSERT INTO untraced SELECT id FROM users WHERE email IS NOT NULL;
   ${stale('users', 'INSERT', 'new.id')}
   ${stale('users', 'UPDATE OF email', 'new.id')}
   ${stale('phones', 'INSERT', 'new.user_id')}
   ${stale('phones', 'UPDATE', 'new.user_id')}
   ${stale('phones', 'DELETE', 'old.user_id')}`,
];
