/*
 * Serves the requests to list, make, fill, add and remove sticker packs. Rows become answers
 * through `packFor`, which depends on who asks: the price and `installed` are worked out for that
 * person. Making and filling are left to `making`, and prices and adding to `taking`.
 */
import type { Sticker, StickerPack } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { addSticker, makePack, ownPack } from './making';
import { type PackRow, packsOf, type StickerRow, stickersOf } from './tables';
import { has, priceFor, take } from './taking';

export const stickerFor = ({ url, kind, preview, emoji, pack_id }: StickerRow): Sticker => ({ url, kind, preview, emoji, pack_id });

function packFor(service: Service, pack: PackRow, me: UserRow): StickerPack {
  const { id, title, official, owner_id } = pack;
  // A price of 0 becomes undefined and so drops out of the JSON: a pack without `price` costs this
  // person nothing.
  return {
    id,
    title,
    official: !!official,
    owner_id,
    installed: has(service, pack, me),
    price: priceFor(service, pack, me) || undefined,
    stickers: stickersOf(service, id, me.id).map(stickerFor),
  };
}

/** Requests for people's sticker packs. */
export function packs(service: Service): void {
  const { db, events, routes } = service;
  const found = (id: number): PackRow => db.get('packs', id) ?? refuse(404, 'Такого набора больше нет');

  routes.on('GET /api/stickers', ({ me }) => packsOf(service, me.id, 'stickers').map((pack) => packFor(service, pack, me)));
  routes.on('GET /api/stickers/packs/:id', ({ me, id }) => packFor(service, found(id), me));

  // The first function does the work and returns only an id. The second builds the answer from
  // that id, reading the row afresh.
  routes.keyed(
    'POST /api/stickers/packs',
    ({ me, body }) => makePack(service, me, 'stickers', body.title).id,
    (id, { me }) => packFor(service, found(id), me),
  );
  routes.keyed(
    'POST /api/stickers/packs/:id/stickers',
    ({ me, id, body }) => addSticker(service, ownPack(service, id, me), body.url).id,
    (made) => stickerFor(db.get('stickers', made) ?? refuse(404, 'Этой картинки больше нет')),
  );

  routes.on('POST /api/stickers/packs/:id/install', ({ me, id }) => {
    const pack = found(id);
    // Only packs with a price of 0 for this person get past this line.
    if (priceFor(service, pack, me)) refuse(402, 'Этот набор платный');
    take(service, pack, me);
  });

  // For anyone but the owner this only takes the pack off their own list. The owner deletes the
  // pack itself, unless it has sales, because its buyers still use it.
  routes.on('DELETE /api/stickers/packs/:id', ({ me, id }) => {
    const pack = found(id);
    if (pack.owner_id !== me.id) return void db.delete('packs_added', me.id, id);
    if (pack.sales) refuse(409, 'Этот набор есть у других. Снять его с продажи можно в маркете, в разделе «Мои наборы»');
    db.delete('packs', id);
  });

  // When an account is closed, its sold packs stay with their buyers.
  events.on('leaving', ({ id }) => void db.run`UPDATE packs SET owner_id = NULL, listed = FALSE WHERE owner_id = ${id} AND sales > 0`);
}
