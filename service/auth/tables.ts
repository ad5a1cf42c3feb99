import type { Step } from '../base/steps';

export interface SessionRow {
  /** The hash of the token: whoever reads the data can't sign in with it. */
  id: string;
  user_id: number;
  device: string;
  created_at: number;
  /** Where from and when it was last used. */
  ip?: string;
  last_active?: number;
}

/** Something that a code finishes: a sign-up, the second step of a sign-in, a new password. */
export interface TicketRow {
  id: string;
  kind: 'register' | '2fa' | 'reset';
  email: string;
  code: string;
  expires: number;
  user_id?: number;
  account?: { username: string; password: string; ref?: string };
}

declare module '../base/database' {
  interface Tables {
    sessions: SessionRow;
    tickets: TicketRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE sessions (
     id TEXT PRIMARY KEY,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     device TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX sessions_by_user ON sessions (user_id);
   CREATE TABLE tickets (
     id TEXT PRIMARY KEY,
     kind TEXT NOT NULL,
     email TEXT NOT NULL,
     code TEXT NOT NULL,
     expires INTEGER NOT NULL,
     user_id INTEGER REFERENCES users ON DELETE CASCADE,
     account JSON
   );`,
  (db, journal) => {
    for (const row of journal?.rows<SessionRow>('sessions') ?? []) db.add('sessions', row);
    for (const row of journal?.rows<TicketRow>('tickets') ?? []) db.add('tickets', row);
  },
  `ALTER TABLE sessions ADD COLUMN ip TEXT;
   ALTER TABLE sessions ADD COLUMN last_active INTEGER;
   ALTER TABLE users ADD COLUMN gone BOOL;`,
];
