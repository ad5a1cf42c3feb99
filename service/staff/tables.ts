import type { Step } from '../base/steps';

/** Includes the tables of `duty`. */
export const steps: Step[] = [
  'ALTER TABLE users ADD COLUMN is_admin BOOL',
  `ALTER TABLE users ADD COLUMN staff_role TEXT;
   UPDATE users SET staff_role = 'owner' WHERE is_admin;
   CREATE INDEX users_by_staff_role ON users (staff_role) WHERE staff_role IS NOT NULL;
   CREATE TABLE staff_actions (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     action TEXT NOT NULL,
     by_id INTEGER,
     target_id INTEGER,
     details TEXT,
     created_at INTEGER NOT NULL
   );`,
  'CREATE TABLE settings (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID',
  `CREATE INDEX messages_by_time ON messages (created_at, type);
   CREATE INDEX entries_by_kind ON entries (kind, created_at, amount);`,
];
