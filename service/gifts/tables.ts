import type { Step } from '../base/steps';

/** A gift that somebody owns. */
export interface GiftRow {
  id: number;
  user_id: number;
  /** Its key in the catalogue. */
  gift: string;
  /** How it came to them. */
  acquired: string;
  created_at: number;
  from_id?: number;
  /** Its number, where the edition is limited. */
  serial?: number;
  message?: string;
  anonymous?: boolean;
  hidden?: boolean;
}

declare module '../base/database' {
  interface Tables {
    gifts: GiftRow;
    /** How many copies of a numbered edition were ever given. A number never comes twice. */
    editions: { gift: string; issued: number };
  }
}

export const steps: Step[] = [
  `CREATE TABLE gifts (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     gift TEXT NOT NULL,
     acquired TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX gifts_by_user ON gifts (user_id, id);`,
  `ALTER TABLE gifts ADD COLUMN from_id INTEGER;
   ALTER TABLE gifts ADD COLUMN serial INTEGER;
   ALTER TABLE gifts ADD COLUMN message TEXT;
   ALTER TABLE gifts ADD COLUMN anonymous BOOL;
   ALTER TABLE gifts ADD COLUMN hidden BOOL;
   CREATE UNIQUE INDEX gifts_by_serial ON gifts (gift, serial);
   CREATE TABLE editions (gift TEXT PRIMARY KEY, issued INTEGER NOT NULL) WITHOUT ROWID;`,
];
