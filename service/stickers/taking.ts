/*
 * Works out what a sticker pack costs a person and hands it over to them. `take` refuses first,
 * then charges the price that `priceFor` gives by way of `packOffer`, and writes its rows only
 * after the sale. The state is in two tables: `packs_taken` remembers who got a pack,
 * `packs_added` who has it in their list now, so the second row can go while the first stays.
 */
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { premiumUntil } from '../premium/term';
import { feeOf } from '../wallet/books';
import { sell } from '../wallet/deals';
import { type Offer, shown } from '../wallet/offers';
import { type PackRow, stickersOf } from './tables';

/**
 * An owner has their pack without a row in `packs_added`.
 */
export const has = ({ db }: Service, { id, owner_id }: PackRow, me: UserRow): boolean =>
  owner_id === me.id || !!db.get('packs_added', me.id, id);

/** What a pack would cost somebody, in rubles: 0 if they have it or get it with the subscription. */
export function priceFor(service: Service, { id, owner_id, price, premium }: PackRow, me: UserRow): number {
  if (!price || owner_id === me.id || service.db.get('packs_taken', me.id, id)) return 0;
  return premium && premiumUntil(service, me.id) ? 0 : price;
}

export const packOffer = (service: Service, pack: PackRow, me: UserRow): Offer => ({
  price: priceFor(service, pack, me),
  what: { title: pack.title, about: pack.description, items: stickersOf(service, pack.id).map(({ url, emoji }) => [url, emoji]) },
});

/** Whether a pack has pictures that others sell. Only its owner can use such a pack, or nobody would buy the original. */
const hasSold = ({ db }: Service, { id, owner_id }: PackRow): boolean =>
  !!db.number`
    SELECT 1 FROM stickers AS own JOIN stickers AS sold ON sold.url = own.url JOIN packs ON packs.id = sold.pack_id
      JOIN uploads ON uploads.id = substr(own.url, 10) AND (official OR user_id = packs.owner_id)
    WHERE own.pack_id = ${id} AND own.out_at IS NULL AND price > 0 AND packs.id <> ${id} AND owner_id IS NOT ${owner_id} LIMIT 1`;

/** Adds a pack for somebody, and takes its price. */
export function take(service: Service, pack: PackRow, me: UserRow, body: Body = {}): void {
  const { db } = service;
  const { id, title, price, premium, listed, owner_id, fee: told } = pack;
  if (owner_id === me.id) return;
  if (premium && !price && !premiumUntil(service, me.id)) refuse(403, 'Доступно с Vantiro Premium');
  if (owner_id && !has(service, pack, me) && hasSold(service, pack))
    refuse(403, 'В этом наборе есть стикеры из платных. Их можно купить в маркете');
  const offer = packOffer(service, pack, me);
  const due = offer.price;
  const order = owner_id
    ? ({ seller: owner_id, kind: 'market_buy', fee: feeOf(service, 'pack_fee', told) } as const)
    : ({ kind: 'shop' } as const);
  const deal = due ? sell(service, { ...order, buyer: me.id, thing: `pack ${id}`, title, price: due, ...shown(offer, body) }) : undefined;
  // The author's income in kopecks: 10,000 paid with a fee of 1,000 adds 9,000. Without a seller
  // it stays 0.
  const earned = deal?.seller_id ? deal.paid - deal.fee : 0;
  // A listed pack counts as a sale even when it costs nothing. The check for an existing row keeps
  // `sales` from growing when the same person comes again.
  if ((due || listed) && !db.get('packs_taken', me.id, id)) {
    db.add('packs_taken', { user_id: me.id, pack_id: id, taken_at: Date.now() });
    db.run`UPDATE packs SET sales = sales + 1, earned = earned + ${earned} WHERE id = ${id}`;
  }
  // Whoever removed a pack they had paid for gets here with `due` at 0, so only this row is
  // written anew.
  if (!has(service, pack, me)) db.add('packs_added', { user_id: me.id, pack_id: id, added_at: Date.now() });
}
