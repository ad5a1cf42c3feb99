import type { Sticker, StickerPack } from '../../www/app/core/types';
import type { Service } from '../base/service';
import type { Step } from '../base/steps';

export interface PackRow extends Pick<StickerPack, 'id' | 'title' | 'official' | 'owner_id'> {
  /** What its pictures are for: to be sent alone, or to stand in texts. */
  type: 'stickers' | 'emoji';
  /** All members of this chat have it. */
  chat_id?: number;
}

export interface StickerRow extends Sticker {
  id: number;
  pack_id: number;
}

/** Somebody has added a pack. */
interface AddedRow {
  user_id: number;
  pack_id: number;
  added_at: number;
}

declare module '../base/database' {
  interface Tables {
    packs: PackRow;
    stickers: StickerRow;
    packs_added: AddedRow;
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
];

export const stickersOf = ({ db }: Service, pack: number): StickerRow[] =>
  db.all<StickerRow>`SELECT * FROM stickers WHERE pack_id = ${pack} ORDER BY id`;

/** The packs that somebody has added, in that order, and then those they made. */
export const packsOf = ({ db }: Service, user: number, type: PackRow['type']): PackRow[] =>
  db.all<PackRow>`
    SELECT packs.* FROM packs LEFT JOIN packs_added ON pack_id = packs.id AND user_id = ${user}
    WHERE type = ${type} AND (user_id IS NOT NULL OR owner_id = ${user})
    ORDER BY added_at IS NULL, added_at, packs.id`;
