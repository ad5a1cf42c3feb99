import type { GiftTier } from '#common/types';
import type { Step } from '../base/steps';
import { fillCatalogue } from './catalog';

/** A gift that somebody owns. */
export interface GiftRow {
  id: number;
  user_id: number;
  /** The key in the catalogue. */
  gift: string;
  /** How the owner got it. */
  acquired: string;
  created_at: number;
  from_id?: number;
  /** The number in a limited edition. */
  serial?: number;
  message?: string;
  anonymous?: boolean;
  hidden?: boolean;
  /** The price in rubles at that time. */
  price: number;
  /** How many kopecks of the price were tied. They stay tied when the gift is returned. */
  tied?: number;
}

/** A gift in the catalogue. */
export interface KindRow {
  key: string;
  /** The position in the shop. */
  place: number;
  name: string;
  emoji: string;
  media?: string | null;
  media_type?: 'image' | 'video';
  bg: [string, string];
  /** In rubles. */
  price: number;
  /** The size of a limited edition. */
  size?: number;
  tier: GiftTier;
  /** Not in the shop any more. Its owners keep it. */
  retired?: boolean;
}

declare module '../base/database' {
  interface Tables {
    gifts: GiftRow;
    gift_kinds: KindRow;
    /** How many copies were given. No number is used twice. */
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
  // So far, only limited editions were counted.
  `UPDATE gifts SET price = coalesce((SELECT price FROM gift_kinds WHERE key = gift), 0);
   INSERT OR IGNORE INTO editions SELECT gift, count(*) FROM gifts GROUP BY gift;`,
  'ALTER TABLE gifts ADD COLUMN tied INTEGER',
];
