/*
 * Shows the official packs to a user with their own price and ownership, and lets them add one.
 * The list and the single view share `packFor`, while opening and adding by id go through `found`.
 * Payment and permission are left to `take`.
 */
import type { OpenStorePack, StorePack } from '#common/records/shop';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { stickerFor } from '../stickers/packs';
import { type PackRow, stickersOf } from '../stickers/tables';
import { has, packOffer, priceFor, take } from '../stickers/taking';
import { markOf } from '../wallet/offers';

const SAMPLE = 5;

/** Requests to look at the service's own sticker packs and to get them. */
export function officialPacks(service: Service): void {
  const { db, routes } = service;

  const packFor = (pack: PackRow, me: UserRow): OpenStorePack => {
    const { id, title, premium, price } = pack;
    const stickers = stickersOf(service, id, me.id).map(stickerFor);
    return {
      id,
      title,
      price,
      premium: !!premium,
      stickers,
      count: stickers.length,
      cover: stickers[0],
      sample: stickers.slice(0, SAMPLE),
      owned: has(service, pack, me),
      my_price: priceFor(service, pack, me),
      mark: markOf(packOffer(service, pack, me)),
    };
  };
  // Unlike the list, this doesn't look at `hidden`, so a pack that was taken from the shop is
  // still found by its id.
  const found = (id: number): PackRow => {
    const pack = db.get('packs', id);
    return pack?.official ? pack : refuse(404, 'Этого набора больше нет в магазине');
  };

  routes.on('GET /api/stickers/store', ({ me }): StorePack[] =>
    db.all<PackRow>`SELECT * FROM packs WHERE official AND type = 'stickers' AND hidden IS NOT TRUE ORDER BY ifnull(sort, 0), id DESC`.map(
      (pack) => {
        // The list leaves out the full set of stickers; a card keeps the count, the cover and at
        // most `SAMPLE` stickers.
        const { stickers, ...card } = packFor(pack, me);
        return card;
      },
    ),
  );
  routes.on('GET /api/stickers/store/:id', ({ me, id }) => packFor(found(id), me));
  routes.keyed('POST /api/stickers/store/:id/add', ({ me, id, body }) => {
    take(service, found(id), me, body);
  });
}
