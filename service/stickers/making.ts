/*
 * Creates packs, checks who owns them and adds pictures to them. Requests with an id go through
 * `ownPack` first, and its row is what `addSticker` takes. A broken rule ends in `refuse`, before
 * anything is written.
 */
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import { knownSticker, stickerKind } from './kind';
import { type PackRow, type StickerRow, stickersOf } from './tables';

/** Making packs, whether in a chat or for the market. */

const MOST_PACKS = 100;
const MOST_STICKERS = 120;

export function makePack({ db }: Service, me: UserRow, type: PackRow['type'], name: unknown): PackRow {
  const title = check.text(name, 'Название', LENGTHS.pack, 1);
  // Stickers and emoji count together, so whoever owns 100 packs can't make another of either
  // type.
  if (db.number`SELECT count(*) FROM packs WHERE owner_id = ${me.id}` >= MOST_PACKS) refuse(400, `Не больше ${MOST_PACKS} своих наборов`);
  return db.add('packs', { type, title, owner_id: me.id, price: 0, sales: 0, earned: 0 });
}

export function ownPack({ db }: Service, id: number, me: UserRow): PackRow {
  const pack = db.get('packs', id) ?? refuse(404, 'Такого набора больше нет');
  return pack.owner_id === me.id ? pack : refuse(403, 'Это не ваш набор');
}

/** Adds a picture to a pack. The same one isn't added twice. */
export function addSticker(service: Service, pack: PackRow, url: unknown, emoji?: string): StickerRow {
  uploaded(service, url, pack.owner_id);
  const kind = stickerKind(service, url);
  const address = url as string;
  const there = stickersOf(service, pack.id);
  // This comes before the limit, so asking again for a picture of a full pack still gives its
  // sticker.
  const same = there.find((sticker) => sticker.url === address);
  if (same) return same;
  // A row found here is one that `stickersOf` left out, or it would have been returned above.
  // Clearing its `out_at` below brings it back under its old id.
  const out = service.db.one<StickerRow>`SELECT * FROM stickers WHERE pack_id = ${pack.id} AND url = ${address}`;
  if (there.length >= MOST_STICKERS) refuse(400, `В наборе может быть не больше ${MOST_STICKERS} стикеров`);
  if (pack.listed && uploaded(service, url).file.user_id !== pack.owner_id)
    refuse(403, 'В набор из маркета можно добавить только свои картинки');
  if (out) return service.db.change('stickers', out, { out_at: null });
  // If the picture is known from another pack, its still picture and emoji are used again.
  const known = knownSticker(service, address);
  return service.db.add('stickers', { pack_id: pack.id, url: address, kind, preview: known?.preview, emoji: emoji ?? known?.emoji });
}
