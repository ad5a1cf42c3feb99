import type { PackType, Sticker, StickerPack } from '#common/types';
import type { Service } from '../base/service';
import type { Step } from '../base/steps';
import { wordIndex } from '../base/words';
import { keepsFiles } from '../uploads/files';

export interface PackRow extends Pick<StickerPack, 'id' | 'title' | 'official' | 'owner_id'> {
  type: PackType;
  /** All members of this chat have it. */
  chat_id?: number;
  /** In rubles, 0 for a free one. */
  price: number;
  /** Free for subscribers. */
  premium?: boolean;
  /** Whether and since when it is in the market. */
  listed?: boolean;
  listed_at?: number;
  /** The service's share in percent, as its author was told when offering it. */
  fee?: number;
  /** Moderators have taken it off the market. */
  banned?: boolean;
  description?: string;
  /** How many people have got it from the market, and the author's income in kopecks. */
  sales: number;
  earned: number;
}

export interface StickerRow extends Sticker {
  id: number;
  pack_id: number;
  /** When its author removed it. Earlier buyers of the pack keep it. */
  out_at?: number | null;
}

/** A pack that somebody has added. */
interface AddedRow {
  user_id: number;
  pack_id: number;
  added_at: number;
}

/** A pack that somebody has paid for. They can remove it and add it again. */
interface TakenRow {
  user_id: number;
  pack_id: number;
  /** Missing in old rows. */
  taken_at?: number;
}

declare module '../base/database' {
  interface Tables {
    packs: PackRow;
    stickers: StickerRow;
    packs_added: AddedRow;
    packs_taken: TakenRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE packs (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     type TEXT NOT NULL,
     title TEXT NOT NULL,
     official BOOL,
     owner_id INTEGER REFERENCES users ON DELETE CASCADE,
     chat_id INTEGER REFERENCES chats ON DELETE CASCADE
   );
   CREATE INDEX packs_by_owner ON packs (owner_id);
   CREATE INDEX packs_by_chat ON packs (chat_id);
   CREATE TABLE stickers (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     pack_id INTEGER NOT NULL REFERENCES packs ON DELETE CASCADE,
     url TEXT NOT NULL,
     kind TEXT NOT NULL,
     preview TEXT,
     emoji TEXT
   );
   CREATE INDEX stickers_by_pack ON stickers (pack_id);
   CREATE INDEX stickers_by_url ON stickers (url);
   CREATE TABLE packs_added (
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     pack_id INTEGER NOT NULL REFERENCES packs ON DELETE CASCADE,
     added_at INTEGER NOT NULL,
     PRIMARY KEY (user_id, pack_id)
   ) WITHOUT ROWID;
   CREATE INDEX packs_added_by_pack ON packs_added (pack_id);`,
  `ALTER TABLE packs ADD COLUMN price REAL NOT NULL DEFAULT 0;
   ALTER TABLE packs ADD COLUMN premium BOOL;
   ALTER TABLE packs ADD COLUMN listed BOOL;
   ALTER TABLE packs ADD COLUMN listed_at INTEGER;
   ALTER TABLE packs ADD COLUMN banned BOOL;
   ALTER TABLE packs ADD COLUMN description TEXT;
   ALTER TABLE packs ADD COLUMN sales INTEGER NOT NULL DEFAULT 0;
   ALTER TABLE packs ADD COLUMN earned INTEGER NOT NULL DEFAULT 0;
   CREATE INDEX packs_listed ON packs (type, listed_at) WHERE listed;
   CREATE TABLE packs_taken (
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     pack_id INTEGER NOT NULL REFERENCES packs ON DELETE CASCADE,
     PRIMARY KEY (user_id, pack_id)
   ) WITHOUT ROWID;
   CREATE INDEX packs_taken_by_pack ON packs_taken (pack_id);
   ${wordIndex('packs', ['title', 'description'])}`,
  keepsFiles('stickers'),
  `ALTER TABLE stickers ADD COLUMN out_at INTEGER;
   ALTER TABLE packs_taken ADD COLUMN taken_at INTEGER NOT NULL DEFAULT 0;`,
  'ALTER TABLE packs ADD COLUMN fee REAL',
];

/** The stickers of a pack. A buyer also gets those that were in it when they bought it. */
export const stickersOf = ({ db }: Service, pack: number, reader?: number): StickerRow[] =>
  db.all<StickerRow>`
    SELECT * FROM stickers
    WHERE pack_id = ${pack}
      AND (out_at IS NULL OR out_at >= (SELECT taken_at FROM packs_taken WHERE user_id = ${reader} AND pack_id = ${pack}))
    ORDER BY id`;

/** The packs that somebody has added, in that order, followed by their own. */
export const packsOf = ({ db }: Service, user: number, type: PackRow['type']): PackRow[] =>
  db.all<PackRow>`
    SELECT packs.* FROM packs LEFT JOIN packs_added ON pack_id = packs.id AND user_id = ${user}
    WHERE type = ${type} AND (owner_id = ${user} OR packs.id IN (SELECT pack_id FROM packs_added WHERE user_id = ${user}))
    ORDER BY added_at IS NULL, added_at, packs.id`;
