import { coins } from '#common/money';
import type { OperationKind } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { isAdmin } from '../chats/rights';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { accountOf, book, type Side } from './books';
import { type Offer, sameOffer, wordsOf } from './offers';
import type { DealRow, Thing, Trade } from './tables';

/** Everything that people pay for is a deal. Its row says who has the money, so that a refund comes from them. */

declare module '../base/timers' {
  interface Due {
    'deal begins': DealRow['id'];
  }
}

/** The kind of income in the seller's history. */
const INCOME: Record<Trade, OperationKind> = {
  bot_payment: 'bot_payment',
  channel_sub: 'channel_sub_income',
  gift: 'gift',
  giveaway: 'giveaway_win',
  market_buy: 'market_sale',
  paid_content: 'paid_content_income',
  premium: 'premium',
  shop: 'shop',
};

/** The name of the income in a chat's statistics. */
const SOURCES: Partial<Record<Trade, 'subscriptions' | 'paid_posts'>> = { channel_sub: 'subscriptions', paid_content: 'paid_posts' };

function count({ events }: Service, { kind, chat_id }: DealRow, amount: number): void {
  const source = SOURCES[kind];
  if (chat_id && source) events.tell('earned', { chat_id, source, amount });
}

export interface Order {
  buyer: number;
  /** Who gets the money. Undefined when the service sells. */
  seller?: number;
  kind: Trade;
  thing: Thing;
  chat_id?: number;
  /** The title in the history of both. */
  title?: string;
  /** In rubles. */
  price: number;
  /** The service's share in percent, from `feeOf`. */
  fee?: number;
  /** Named in the buyer's history instead of the seller, as who gets a gift. */
  other?: number;
  /** What the card shows now, and the `mark` of the card that the buyer saw. Null where buyers choose the sum. */
  offer: Offer | null;
  mark?: unknown;
  /** The message with the card. */
  card?: MessageRow;
}

type Time = Pick<DealRow, 'since' | 'until'>;

/** Takes the price and holds it, in equal parts with a deal for each of `parts`, until `pass` or `refund`. */
export function hold(service: Service, order: Order, parts: Time[]): DealRow[] {
  const { buyer, seller, kind, thing, chat_id, title, price, fee = 0, other, offer, mark, card } = order;
  if (offer) sameOffer(offer, mark, card && (() => messageFor(service, card, buyer)));
  const full = Math.round(price * 100);
  if (service.db.get('account_bans', seller)) refuse(403, 'Получатель заблокирован: рубли к нему не дойдут');
  let rest = book(service, [
    { account: buyer, amount: -full, kind, other_id: other ?? seller, comment: title },
    { account: 'ahead', amount: full, kind, other_id: buyer },
  ]);
  const upTo = (part: number) => Math.floor((full * part) / parts.length);
  return parts.map((time, at) => {
    const paid = upTo(at + 1) - upTo(at);
    const tied = Math.min(rest, paid);
    rest -= tied;
    const what = { buyer_id: buyer, kind, thing, chat_id, title, seen: offer && wordsOf(offer), ...time };
    return service.db.add('deals', { ...what, paid, fee: Math.round((paid * fee) / 100), tied, waits: true, at: Date.now() });
  });
}

/** Pays held money to the seller, or to the service without one. */
export function pass(service: Service, deal: DealRow, seller_id?: number): DealRow {
  const { buyer_id, kind, title, paid, fee, tied } = deal;
  const amount = paid - fee;
  const income = { kind: INCOME[kind], other_id: buyer_id };
  const sides: Side[] = [
    { ...income, account: 'ahead', amount: -paid },
    { ...income, account: seller_id ?? 'sales', amount, comment: title, tied },
    { ...income, account: 'fees', amount: fee },
  ];
  book(service, sides);
  if (seller_id) count(service, deal, amount);
  return service.db.change('deals', deal, { waits: false, seller_id });
}

/** Sells something: the seller gets the money at once. */
export function sell(service: Service, order: Order, time: Time = {}): DealRow {
  const [deal] = hold(service, order, [time]);
  return pass(service, deal, order.seller);
}

/**
 * Sells time in a chat ahead. The money for each part is held until the part begins, and then goes to the chat's owner at that
 * time.
 */
export function sellAhead(service: Service, order: Order & { seller: number; chat_id: number }, times: Required<Time>[]): void {
  for (const deal of hold(service, order, times)) {
    const { id, since = 0 } = deal;
    if (since <= Date.now()) pass(service, deal, order.seller);
    else service.timers.set('deal begins', since, id, id);
  }
}

/**
 * How much of a deal would be refunded now, in kopecks: the share of the time that is left, or everything if it isn't for a time.
 */
function unused({ paid, fee, waits, since, until, back }: DealRow): Pick<DealRow, 'paid' | 'fee'> {
  const left = back === undefined ? 1 : 0;
  const share = waits || !since || !until ? left : left * Math.min(Math.max(until - Date.now(), 0) / (until - since), 1);
  return { paid: Math.floor(paid * share), fee: Math.floor(fee * share) };
}

/** Deals about a thing that can still be refunded, of all buyers or one. */
export const openDeals = ({ db }: Service, thing: Thing, buyer?: number): DealRow[] =>
  db.all<DealRow>`
    SELECT * FROM deals
    WHERE thing = ${thing} AND (${!buyer} OR buyer_id = ${buyer}) AND back IS NULL AND (waits OR until > ${Date.now()}) ORDER BY id`;

/** Deals in a chat that can still be refunded. */
const openIn = ({ db }: Service, chatId: number): DealRow[] =>
  db.all<DealRow>`SELECT * FROM deals WHERE chat_id = ${chatId} AND back IS NULL AND (waits OR until > ${Date.now()}) ORDER BY id`;

/** Kopecks that a seller would have to refund for unused time in a chat. */
export const owes = (service: Service, seller: number, chatId: number, buyer?: number): number =>
  openIn(service, chatId)
    .filter(({ seller_id, buyer_id }) => seller_id === seller && (!buyer || buyer_id === buyer))
    .map(unused)
    .reduce((sum, { paid, fee }) => sum + paid - fee, 0);

/** Refunds what buyers haven't used. Held money comes from the service, the rest from the seller, as far as they still have it. */
export function refund(service: Service, deals: DealRow[], comment?: string): void {
  const open = deals.filter(({ back }) => back === undefined);
  const isHeld = ({ waits, seller_id }: DealRow) => waits || !seller_id;
  // A year's subscription is twelve deals, and one line in the buyer's history.
  const together = new Map<string, DealRow[]>();
  for (const deal of open.filter(isHeld)) {
    const key = `${deal.buyer_id} ${deal.waits} ${deal.title}`;
    together.set(key, [...(together.get(key) ?? []), deal]);
  }
  for (const held of together.values()) release(service, held, comment);
  for (const deal of open.filter((one) => !isHeld(one))) takeBack(service, deal, comment);
}

/** How many of the refunded kopecks are tied. */
const tiedIn = (deal: DealRow, paid: number): number => Math.ceil((deal.tied * paid) / (deal.paid || 1));

/** Refunds held money of one buyer for one thing. */
function release(service: Service, held: DealRow[], comment = held[0].title): void {
  let [amount, tied] = [0, 0];
  for (const deal of held) {
    const { paid } = unused(deal);
    amount += paid;
    tied += tiedIn(deal, paid);
    service.db.change('deals', deal, { waits: false, back: paid });
  }
  const [{ buyer_id, waits }] = held;
  book(service, [
    { account: waits ? 'ahead' : 'sales', amount: -amount, kind: 'refund', other_id: buyer_id, comment },
    { account: buyer_id, amount, kind: 'refund', comment, tied },
  ]);
}

/** Takes a refund from the seller. Tied money stays tied: otherwise a deal and its refund would make it withdrawable. */
function takeBack(service: Service, deal: DealRow, comment = deal.title): void {
  const { buyer_id: buyer, seller_id: seller = 0 } = deal;
  const { paid, fee } = unused(deal);
  const { balance, tied: bound } = accountOf(service, seller);
  const given = Math.min(paid - fee, balance);
  const tied = tiedIn(deal, paid);
  const leaves = Math.max(given - (balance - bound), Math.min(tied, given, bound));
  const entry = { kind: 'refund', comment } as const;
  book(service, [
    { ...entry, account: buyer, amount: given + fee, other_id: seller, tied: Math.max(leaves, tied) },
    { ...entry, account: seller, amount: -given, other_id: buyer, tied: leaves },
    { ...entry, account: 'fees', amount: -fee, other_id: buyer },
  ]);
  service.db.change('deals', deal, { back: given + fee });
  count(service, deal, -given);
}

/** A buyer's last deal about a thing. */
export const lastDeal = ({ db }: Service, thing: Thing, buyer: number): DealRow | undefined =>
  db.one<DealRow>`SELECT * FROM deals WHERE thing = ${thing} AND buyer_id = ${buyer} ORDER BY id DESC LIMIT 1`;

/** Pays held money when its time begins, and refunds it when the chat or bot ends. */
export function deals(service: Service): void {
  const { db, events, timers } = service;
  timers.on('deal begins', (id) => {
    const deal = db.get('deals', id);
    if (!deal?.waits) return;
    const owner = db.number`SELECT user_id FROM members WHERE chat_id = ${deal.chat_id} AND role = 'owner'`;
    const { chat_id, buyer_id } = deal;
    // Administrators read for free, and banned people can neither read nor earn.
    const isBanned = [owner, buyer_id].some((id) => db.get('account_bans', id));
    if (!owner || isBanned || isAdmin(service, db.get('members', chat_id, buyer_id))) refund(service, [deal]);
    else pass(service, deal, owner);
  });

  events.on('chat ends', ({ chat, by }) => {
    const [held, sold] = [false, true].map((got) => openIn(service, chat.id).filter(({ seller_id }) => !!seller_id === got));
    // Held money first: the owner may get some of it and need it for the other refunds.
    refund(service, held);
    const owed = by ? owes(service, by.id, chat.id) : 0;
    if (by && owed > accountOf(service, by.id).balance)
      refuse(402, `Подписчикам нужно вернуть ${coins(owed / 100)} за неиспользованное время, а на балансе столько нет`);
    refund(service, sold);
  });
  events.on('leaving', ({ id, is_bot }) => {
    const votes = is_bot ? openDeals(service, `bot ${id}`) : [];
    // Nobody earns from a closed account. Prizes stay for their winners.
    const months = db.all<DealRow>`SELECT * FROM deals WHERE buyer_id = ${id} AND waits AND until`;
    refund(service, [...votes, ...months]);
  });
  events.on('moved', () => {
    db.run`
      UPDATE deals SET thing = (SELECT 'message ' || new FROM moved WHERE thing = 'message ' || old)
      WHERE thing IN (SELECT 'message ' || old FROM moved)`;
  });
}
