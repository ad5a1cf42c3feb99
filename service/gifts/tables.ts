import type { GiftTier } from '#common/types';
import type { Step } from '../base/steps';
import { fillCatalogue } from './catalog';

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
  /** What it cost, in rubles: its kind may cost something else by now. */
  price: number;
  /** Kopecks of the price that could only be spent: given back, they still can. */
  tied?: number;
}

/** What can be given. */
export interface KindRow {
  key: string;
  /** In the shop window, from the front. */
  place: number;
  name: string;
  emoji: string;
  media?: string | null;
  media_type?: 'image' | 'video';
  bg: [string, string];
  /** Rubles. */
  price: number;
  /** Of a numbered edition. */
  size?: number;
  tier: GiftTier;
  /** Not in the shop window; those who have it keep it. */
  retired?: boolean;
}

declare module '../base/database' {
  interface Tables {
    gifts: GiftRow;
    gift_kinds: KindRow;
    /** How many copies were ever given. A number never comes twice. */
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
  `CREATE TABLE gift_kinds (
     key TEXT PRIMARY KEY,
     place INTEGER NOT NULL,
     name TEXT NOT NULL,
     emoji TEXT NOT NULL,
     media TEXT,
     media_type TEXT,
     bg JSON NOT NULL,
     price REAL NOT NULL,
     size INTEGER,
     tier TEXT NOT NULL,
     retired BOOL
   );
   ALTER TABLE gifts ADD COLUMN price REAL NOT NULL DEFAULT 0;`,
  fillCatalogue,
  // Only those of numbered editions were counted.
  `UPDATE gifts SET price = coalesce((SELECT price FROM gift_kinds WHERE key = gift), 0);
   INSERT OR IGNORE INTO editions SELECT gift, count(*) FROM gifts GROUP BY gift;`,
  'ALTER TABLE gifts ADD COLUMN tied INTEGER',
];
