import type { Sticker, StickerPack } from '../../www/app/core/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { knownSticker, stickerKind } from './kind';
import { type PackRow, packsOf, type StickerRow, stickersOf } from './tables';

const MOST_PACKS = 100;
const MOST_STICKERS = 120;

const face = ({ url, kind, preview, emoji, pack_id }: StickerRow): Sticker => ({ url, kind, preview, emoji, pack_id });

const packFor = (service: Service, { id, title, official, owner_id }: PackRow, me: UserRow): StickerPack => ({
  ...{ id, title, official: !!official, owner_id },
  installed: owner_id === me.id || !!service.db.get('packs_added', me.id, id),
  stickers: stickersOf(service, id).map(face),
});

/** Packs of stickers: those of the shop, and those that people make themselves. */
export function packs(service: Service): void {
  const { db, routes } = service;
  const found = (id: number): PackRow => db.get('packs', id) ?? refuse(404, 'Такого набора больше нет');

  routes.on('GET /api/stickers', ({ me }) => packsOf(service, me.id, 'stickers').map((pack) => packFor(service, pack, me)));
  routes.on('GET /api/stickers/packs/:id', ({ me, id }) => packFor(service, found(id), me));

  routes.on('POST /api/stickers/packs', ({ me, body }) => {
    const title = check.text(body.title, 'Название', 64, 1);
    if (db.number`SELECT count(*) FROM packs WHERE owner_id = ${me.id}` >= MOST_PACKS) refuse(400, `Не больше ${MOST_PACKS} своих наборов`);
    return packFor(service, db.add('packs', { type: 'stickers', title, owner_id: me.id }), me);
  });

  routes.on('POST /api/stickers/packs/:id/stickers', ({ me, id, body }) => {
    if (found(id).owner_id !== me.id) refuse(403, 'Это не ваш набор');
    const kind = stickerKind(service, body.url);
    const url = body.url as string;
    const there = stickersOf(service, id);
    const same = there.find((sticker) => sticker.url === url);
    if (same) return face(same);
    if (there.length >= MOST_STICKERS) refuse(400, `В наборе может быть не больше ${MOST_STICKERS} стикеров`);
    // One that somebody sent keeps its still picture.
    const known = knownSticker(service, url);
    return face(db.add('stickers', { pack_id: id, url, kind, preview: known?.preview, emoji: known?.emoji }));
  });

  routes.on('POST /api/stickers/packs/:id/install', ({ me, id }) => {
    if (found(id).owner_id !== me.id) db.put('packs_added', { user_id: me.id, pack_id: id, added_at: Date.now() });
  });

  routes.on('DELETE /api/stickers/packs/:id', ({ me, id }) => {
    // Without its maker a pack is nobody's.
    if (found(id).owner_id === me.id) db.delete('packs', id);
    else db.delete('packs_added', me.id, id);
  });
}
