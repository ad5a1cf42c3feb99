/*
 * Builds the checks for packs from one shared table of fields. It is widened once for packs on the
 * market and once for the user's own, and each of those again for a single opened pack.
 */
import type { CreatorPack, CreatorPacks, MarketPack, OpenCreatorPack, OpenMarketPack } from '#common/records/packmarket';
import { customEmoji, sticker } from '#core/answers-more';
import { all, checkUser, type Fields, number, record, text, word } from '#core/records';

/** Checks for the service's answers about packs. */

const PACK = { id: number, type: word, title: text, count: number, price: number };

/**
 * Because of the cast, the compiler won't report a field of MarketPack that is absent here, so a
 * new field has to be added by hand.
 */
const OFFERED = { ...PACK, author: checkUser, sample: all(sticker) } as Fields<MarketPack>;
export const marketPacks = all(record<MarketPack>(OFFERED, ['id', 'type', 'price'], { title: '', count: 0, sample: [] }));
export const marketPack = record<OpenMarketPack>(
  { ...(OFFERED as Fields<OpenMarketPack>), description: text, items: all(sticker), fee: number, sales: number },
  ['id', 'type', 'price', 'items'],
  { title: '', count: 0, fee: 0, sales: 0 },
);

/**
 * Own packs carry sales and earnings in the list too; on the market, sales come only with an
 * opened pack.
 */
const OWN = { ...PACK, sales: number, earned: number, cover: sticker } as Fields<CreatorPack>;
/**
 * The price is given as 0 here, while the market's checks name it among the keys.
 */
const ownPack = record<CreatorPack>(OWN, ['id', 'type'], { title: '', count: 0, price: 0, sales: 0, earned: 0 });
export const creatorPack = record<OpenCreatorPack>(
  { ...(OWN as Fields<OpenCreatorPack>), description: text, fee: number, items: customEmoji },
  ['id', 'type', 'items', 'fee'],
  { title: '', count: 0, price: 0, sales: 0, earned: 0 },
);
export const creatorPacks = record<CreatorPacks>({ total_earned: number, fee: number, packs: all(ownPack) }, ['packs'], {
  total_earned: 0,
  fee: 0,
});
