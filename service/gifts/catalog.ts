/*
 * Keeps the kinds of gifts and counts the copies given of each. Rows of `gift_kinds` become
 * catalogue items through `itemOf`, which both the shop's list and the lookup by key use. The
 * counts live apart in `editions`, and `nextSerial` is what raises them when a gift is granted.
 * `FIRST` only fills a new table; later changes are made in the rows.
 */
import type { Gift, GiftCatalogItem, GiftTier } from '#common/types';
import type { Database } from '../base/database';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { markOf, type Offer } from '../wallet/offers';
import type { KindRow } from './tables';

/**
 * `more` is spread last, so it can override any field before it. The picture's path follows from
 * the key: "rose" gives /gifts/rose.svg.
 */
const gift = (
  key: string,
  name: string,
  emoji: string,
  tier: GiftTier,
  price: number,
  bg: [string, string],
  more: Partial<GiftCatalogItem> = {},
): GiftCatalogItem => ({ key, name, emoji, media: `/gifts/${key}.svg`, media_type: 'image', price, tier, bg, ...more });

/** The first catalogue, in the order of the shop. */
const FIRST: GiftCatalogItem[] = [
  gift('lighthouse', 'Маяк надежды', '🗼', 'limited', 900, ['#ffd9a0', '#e8643f'], { limit: 100 }),
  gift('crown', 'Корона', '👑', 'legendary', 750, ['#ffe7b0', '#e8940a']),
  gift('whale', 'Синий кит', '🐳', 'epic', 250, ['#a9d4ff', '#4a6fe0']),
  gift('firebird', 'Жар-птица', '🐦‍🔥', 'limited', 2500, ['#ffd06a', '#d9263c'], { limit: 25 }),
  gift('diamond', 'Алмаз', '💎', 'legendary', 500, ['#a0e9ff', '#2f8fe0']),
  gift('rocket', 'Ракета', '🚀', 'epic', 150, ['#b7c7ff', '#7a5ae0']),
  gift('comet', 'Комета', '☄️', 'rare', 100, ['#a4f1ff', '#1f9ac4']),
  gift('balloon', 'Воздушный шар', '🎈', 'rare', 75, ['#ffd98a', '#e0703a']),
  gift('cake', 'Торт', '🎂', 'rare', 50, ['#ffd2e3', '#e0608f']),
  gift('cup', 'Кубок', '🏆', 'epic', 120, ['#ffe9a0', '#c98a14']),
  gift('snow', 'Первый снег', '❄️', 'limited', 600, ['#cfeaff', '#3d73c9'], { limit: 12 }),
  gift('rose', 'Роза', '🌹', 'common', 25, ['#ffb8c8', '#b83a58']),
  gift('tea', 'Чай в подстаканнике', '🍵', 'common', 20, ['#ffdc9c', '#b0702a']),
  gift('bear', 'Мишка', '🧸', 'common', 15, ['#f2d0a4', '#a5683a']),
  gift('heart', 'Сердце', '❤️', 'common', 15, ['#ffb3c1', '#d03a5c']),
  gift('mandarin', 'Новогодний мандарин', '🍊', 'common', 10, ['#ffd59a', '#e07a1a'], { retired: true }),
];

/** Fills the catalogue of a new data folder. */
export function fillCatalogue(db: Database): void {
  // The index in the list becomes the place, from 0. The item's `limit` is stored as `size`.
  for (const [place, { limit: size, ...kind }] of FIRST.entries()) db.add('gift_kinds', { ...kind, size, place } as KindRow);
}

/**
 * A size makes the tier "limited" whatever the row says. If the size is removed later, the stored
 * tier shows again.
 */
const itemOf = ({ size, place: _, ...kind }: KindRow): GiftCatalogItem => ({ ...kind, limit: size, tier: size ? 'limited' : kind.tier });

/** The gift with this key, also if it isn't sold any more. */
export function giftNamed({ db }: Pick<Service, 'db'>, key: unknown): GiftCatalogItem | undefined {
  // Keys come straight from request bodies, so anything but a string counts as unknown.
  const kind = typeof key === 'string' ? db.get('gift_kinds', key) : undefined;
  return kind && itemOf(kind);
}

/** The fields of a gift that others see. */
export const lookOf = ({ key: _, retired: __, ...look }: GiftCatalogItem): Gift => look;

/** How many copies were given so far. */
export const issued = ({ db }: Pick<Service, 'db'>, key: string): number => db.get('editions', key)?.issued ?? 0;

/**
 * `catalogNow` makes its mark from this offer, and a sale compares the same offer with the
 * request. Both must build it here, or their marks would differ.
 */
export const giftOffer = ({ price, name, emoji, media, tier, limit }: GiftCatalogItem): Offer => ({
  price,
  what: { name, emoji, media, tier, limit },
});

/** The gifts that are sold now. */
export const catalogNow = (service: Service): GiftCatalogItem[] =>
  service.db.all<KindRow>`SELECT * FROM gift_kinds WHERE retired IS NOT TRUE ORDER BY place`
    .map(itemOf)
    .map((one) => ({ ...one, mark: markOf(giftOffer(one)), left: one.limit && Math.max(0, one.limit - issued(service, one.key)) }));

/** Counts a new copy. Returns its number in a limited edition. */
export function nextSerial(service: Service, { key, limit }: GiftCatalogItem): number | undefined {
  // Unlimited gifts are counted too, because the office needs to know whether anybody was given
  // one. With a limit of 12 and 12 issued, the next serial is 13 and is refused before the count
  // changes.
  const serial = issued(service, key) + 1;
  if (limit && serial > limit) refuse(409, 'Этот подарок уже разобрали');
  service.db.put('editions', { gift: key, issued: serial });
  // Undefined for an unlimited gift, so its copies carry no number.
  return limit && serial;
}
