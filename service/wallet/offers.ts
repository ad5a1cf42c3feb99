import { createHash } from 'node:crypto';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';

/** What the card of something for sale shows. Its record carries the mark of all that, and whoever buys sends it back. */
export interface Offer {
  /** Rubles, of one where several can be bought. */
  price: number;
  /** All that its buyer decides by, besides the price. */
  what: Record<string, unknown>;
  /** Of these there may be some more or a few less by now: people come to a chat and leave it. */
  about?: number[];
}

const FEW = 0.05;

/** What an order says of it: what is offered now, and what its buyer has seen. Pages from before there were marks tell the price alone. */
export const shown = (offer: Offer | null, { mark, price }: Body): { offer: Offer | null; mark: unknown } => ({
  offer,
  mark: mark ?? price,
});

export const markOf = ({ price, what, about = [] }: Offer): string =>
  [createHash('sha256').update(JSON.stringify(what)).digest('base64url').slice(0, 16), price, ...about].join(' ');

/** Refuses an order for something that isn't offered any more as its buyer has seen it. `now` is the card as it is by now. */
export function sameOffer(offer: Offer, mark: unknown, now?: () => object): void {
  const [what, price, ...about] = typeof mark === 'number' ? [undefined, mark] : String(mark ?? '').split(' ');
  const same = !what || what === markOf(offer).split(' ')[0];
  const enough = about.every((seen, at) => (offer.about?.[at] ?? 0) >= Number(seen) * (1 - FEW));
  if (same && enough && (price === undefined || offer.price <= Number(price))) return;
  refuse(409, 'Предложение изменилось. Посмотрите его ещё раз, прежде чем платить', { code: 'offer_changed', now: now?.() });
}

/** What the record of a deal keeps of the card: its words and numbers. Files would stay on the disk for as long as a deal names them. */
export const wordsOf = ({ what }: Offer): object =>
  JSON.parse(JSON.stringify(what, (_, value) => (typeof value === 'string' && value.startsWith('/uploads/') ? undefined : value)));
