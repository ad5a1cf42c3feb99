import { createHash } from 'node:crypto';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';

/** What the card of something for sale shows. The card carries a mark of all this, which the buyer sends back with the order. */
export interface Offer {
  /** In rubles; the price of one piece where several can be bought. */
  price: number;
  /** Everything else that matters for the decision to buy. */
  what: Record<string, unknown>;
  /** Numbers that may change a little, as the members of a chat. */
  about?: number[];
}

const FEW = 0.05;

/** The offer and the mark that a request brings. Pages from before marks existed send only the price. */
export const shown = (offer: Offer | null, { mark, price }: Body): { offer: Offer | null; mark: unknown } => ({
  offer,
  mark: mark ?? price,
});

export const markOf = ({ price, what, about = [] }: Offer): string =>
  [createHash('sha256').update(JSON.stringify(what)).digest('base64url').slice(0, 16), price, ...about].join(' ');

/** Refuses an order if the offer is worse than what the buyer saw. `now` returns the current card. */
export function sameOffer(offer: Offer, mark: unknown, now?: () => object): void {
  const [what, price, ...about] = typeof mark === 'number' ? [undefined, mark] : String(mark ?? '').split(' ');
  const same = !what || what === markOf(offer).split(' ')[0];
  const enough = about.every((seen, at) => (offer.about?.[at] ?? 0) >= Number(seen) * (1 - FEW));
  if (same && enough && (price === undefined || offer.price <= Number(price))) return;
  refuse(409, 'Предложение изменилось. Посмотрите его ещё раз, прежде чем платить', { code: 'offer_changed', now: now?.() });
}

/** What a deal's row keeps of the card. Files are left out, since they stay on the disk as long as a row names them. */
export const wordsOf = ({ what }: Offer): object =>
  JSON.parse(JSON.stringify(what, (_, value) => (typeof value === 'string' && value.startsWith('/uploads/') ? undefined : value)));
