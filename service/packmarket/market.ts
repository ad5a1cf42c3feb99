/*
 * Answers requests for the list of packs, for one pack and for buying it. A pack's row passes
 * through `found`, which decides who may reach it, and then goes to `openFor`, which shapes it for
 * the person asking, or to `take`, which sells it. The list skips `found`, because its query picks
 * listed packs itself.
 */
import type { MarketPack, OpenMarketPack } from '#common/records/packmarket';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { sql } from '../base/sql';
import { anyWith } from '../base/words';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { stickerFor } from '../stickers/packs';
import { type PackRow, stickersOf } from '../stickers/tables';
import { has, packOffer, priceFor, take } from '../stickers/taking';
import { feeOf } from '../wallet/books';
import { markOf } from '../wallet/offers';

export const TYPES = ['stickers', 'emoji'] as const;

/** Packs on the page. The others are found by search. */
const MOST = 200;
const SAMPLE = 6;

/**
 * The request's `sort` only chooses a key here, after `check.oneOf`, so no text from outside
 * becomes part of the ORDER BY.
 */
const ORDERS = {
  top: sql`sales DESC, listed_at DESC`,
  new: sql`listed_at DESC`,
  cheap: sql`price, sales DESC`,
};

/** Requests to look at packs and to buy them. */
export function market(service: Service): void {
  const { db, routes } = service;

  // The result depends on the reader: an author sees the price they have set, while others see
  // what the pack would cost them, which is 0 for someone who has already paid.
  const openFor = (pack: PackRow, me: UserRow): OpenMarketPack => {
    const { id, type, title, description, owner_id, sales } = pack;
    const author = db.get('users', owner_id);
    const items = stickersOf(service, id, me.id).map(stickerFor);
    return {
      id,
      type,
      title,
      description,
      sales,
      items,
      count: items.length,
      animated: items.some(({ kind = '' }) => /^(?:tgs|webm|gif)$/.test(kind)),
      sample: items.slice(0, SAMPLE),
      author: author && faceOf(service, author, me.id),
      price: owner_id === me.id ? pack.price : priceFor(service, pack, me),
      owned: has(service, pack, me),
      mine: owner_id === me.id,
      fee: feeOf(service, 'pack_fee', pack.fee),
      mark: markOf(packOffer(service, pack, me)),
    };
  };
  // Those who have a pack can still open it after it leaves the market. Others get the same 404 as
  // for a pack that doesn't exist.
  const found = (id: number, me: UserRow): PackRow => {
    const pack = db.get('packs', id);
    return pack && (pack.listed || has(service, pack, me)) ? pack : refuse(404, 'Этот набор больше не продаётся');
  };

  routes.on('GET /api/packmarket', ({ me, query }): MarketPack[] => {
    const type = check.oneOf(query.get('type') ?? 'stickers', TYPES, 'Набор');
    const order = ORDERS[check.oneOf(query.get('sort') ?? 'top', ['top', 'new', 'cheap'], 'Порядок')];
    const text = (query.get('q') ?? '').trim();
    const words = anyWith(text);
    // A search such as `"*` has text but no words. Without this line it would drop the filter and
    // show the whole market.
    if (text && !words) return [];
    const fits = words ? sql`AND id IN (SELECT rowid FROM packs_words WHERE packs_words MATCH ${words})` : sql``;
    return db.all<PackRow>`
      SELECT * FROM packs
      WHERE listed AND type = ${type} AND EXISTS (SELECT 1 FROM stickers WHERE pack_id = packs.id AND out_at IS NULL) ${fits}
      ORDER BY ${order} LIMIT ${MOST}`.map((pack) => {
      // The card is the full view without these fields, which are left to the page of a single
      // pack.
      const { items, description, fee, mine, sales, ...card } = openFor(pack, me);
      return card;
    });
  });

  routes.on('GET /api/packmarket/:id', ({ me, id }) => openFor(found(id, me), me));

  // `found` comes first, so a pack that is neither listed nor owned is refused before any money is
  // looked at.
  routes.keyed('POST /api/packmarket/:id/buy', ({ me, id, body }) => {
    take(service, found(id, me), me, body);
  });
}
