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

/** Whatever somebody pays for is a deal. Its record knows who has the money, so what comes back comes from them, and as it went. */

declare module '../base/timers' {
  interface Due {
    'deal begins': DealRow['id'];
  }
}

/** What a sale is called in the history of whoever gets the money. */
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

/** What the figures of a chat call it. */
const SOURCES: Partial<Record<Trade, 'subscriptions' | 'paid_posts'>> = { channel_sub: 'subscriptions', paid_content: 'paid_posts' };

function count({ events }: Service, { kind, chat_id }: DealRow, amount: number): void {
  const source = SOURCES[kind];
  if (chat_id && source) events.tell('earned', { chat_id, source, amount });
}

export interface Order {
  buyer: number;
  /** Who gets the money. Nobody when the service itself sells. */
  seller?: number;
  kind: Trade;
  thing: Thing;
  chat_id?: number;
  /** What both read in their history. */
  title?: string;
  /** Rubles. */
  price: number;
  /** The percent of it that the service keeps: `feeOf`. */
  fee?: number;
  /** Whom the buyer's history names in place of the seller: who is given it. */
  other?: number;
  /** What its card shows now, and the mark of the card that the buyer has seen. Where people name the sum themselves, there is none. */
  offer: Offer | null;
  mark?: unknown;
  /** The message that is the card. */
  card?: MessageRow;
}

type Time = Pick<DealRow, 'since' | 'until'>;

/**
 * Takes the price of something and keeps it with the service, in equal parts with a deal for each, until `pass` gives it on or
 * `refund` gives it back.
 */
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

/** Gives what waits to whoever has earned it: somebody, or the service itself. */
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

/** Somebody buys something, and whoever sells it has the money at once. */
export function sell(service: Service, order: Order, time: Time = {}): DealRow {
  const [deal] = hold(service, order, [time]);
  return pass(service, deal, order.seller);
}

/** Somebody pays ahead for time in a chat: for each part of it, the money waits until it begins, and goes to the owner of that day. */
export function sellAhead(service: Service, order: Order & { seller: number; chat_id: number }, times: Required<Time>[]): void {
  for (const deal of hold(service, order, times)) {
    const { id, since = 0 } = deal;
    if (since <= Date.now()) pass(service, deal, order.seller);
    else service.timers.set('deal begins', since, id, id);
  }
}

/** The kopecks that would come back now, with the part of the service in them: those of the time that is left, or all where time doesn't matter. */
function unused({ paid, fee, waits, since, until, back }: DealRow): Pick<DealRow, 'paid' | 'fee'> {
  const left = back === undefined ? 1 : 0;
  const share = waits || !since || !until ? left : left * Math.min(Math.max(until - Date.now(), 0) / (until - since), 1);
  return { paid: Math.floor(paid * share), fee: Math.floor(fee * share) };
}

/** What was paid for a thing, by anybody or one person, and may still come back. */
export const openDeals = ({ db }: Service, thing: Thing, buyer?: number): DealRow[] =>
  db.all<DealRow>`
    SELECT * FROM deals
    WHERE thing = ${thing} AND (${!buyer} OR buyer_id = ${buyer}) AND back IS NULL AND (waits OR until > ${Date.now()}) ORDER BY id`;

/** What was paid ahead in a chat and isn't over. */
const openIn = ({ db }: Service, chatId: number): DealRow[] =>
  db.all<DealRow>`SELECT * FROM deals WHERE chat_id = ${chatId} AND back IS NULL AND (waits OR until > ${Date.now()}) ORDER BY id`;

/** The kopecks that somebody has got for time in a chat that isn't over: they would have to give them back. */
export const owes = (service: Service, seller: number, chatId: number, buyer?: number): number =>
  openIn(service, chatId)
    .filter(({ seller_id, buyer_id }) => seller_id === seller && (!buyer || buyer_id === buyer))
    .map(unused)
    .reduce((sum, { paid, fee }) => sum + paid - fee, 0);

/**
 * Gives buyers back what they haven't used: what lies with the service, and the rest from whoever has got it, as far as they still
 * have it.
 */
export function refund(service: Service, deals: DealRow[], comment?: string): void {
  const open = deals.filter(({ back }) => back === undefined);
  const isHeld = ({ waits, seller_id }: DealRow) => waits || !seller_id;
  // A year has twelve deals, and is one line of its buyer's history.
  const together = new Map<string, DealRow[]>();
  for (const deal of open.filter(isHeld)) {
    const key = `${deal.buyer_id} ${deal.waits} ${deal.title}`;
    together.set(key, [...(together.get(key) ?? []), deal]);
  }
  for (const held of together.values()) release(service, held, comment);
  for (const deal of open.filter((one) => !isHeld(one))) takeBack(service, deal, comment);
}

/** So many of the kopecks that come back could only be spent. */
const tiedIn = (deal: DealRow, paid: number): number => Math.ceil((deal.tied * paid) / (deal.paid || 1));

/** Gives back what the service has of one buyer, for one thing. */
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

/** Takes from the seller what their buyer hasn't used. What they can only spend stays so, or it could be withdrawn by way of a deal. */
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

/** What somebody has paid for a thing, the last time they did. */
export const lastDeal = ({ db }: Service, thing: Thing, buyer: number): DealRow | undefined =>
  db.one<DealRow>`SELECT * FROM deals WHERE thing = ${thing} AND buyer_id = ${buyer} ORDER BY id DESC LIMIT 1`;

/** What is paid ahead becomes somebody's at its time, and comes back when its thing ends, however it does. */
export function deals(service: Service): void {
  const { db, events, timers } = service;
  timers.on('deal begins', (id) => {
    const deal = db.get('deals', id);
    if (!deal?.waits) return;
    const owner = db.number`SELECT user_id FROM members WHERE chat_id = ${deal.chat_id} AND role = 'owner'`;
    const { chat_id, buyer_id } = deal;
    // Whoever has become an administrator reads for nothing, and nobody reads or earns while they are banned.
    const isBanned = [owner, buyer_id].some((id) => db.get('account_bans', id));
    if (!owner || isBanned || isAdmin(service, db.get('members', chat_id, buyer_id))) refund(service, [deal]);
    else pass(service, deal, owner);
  });

  events.on('chat ends', ({ chat, by }) => {
    const [held, sold] = [false, true].map((got) => openIn(service, chat.id).filter(({ seller_id }) => !!seller_id === got));
    // What comes from the service comes first: the owner may need it for what they have to give back.
    refund(service, held);
    const owed = by ? owes(service, by.id, chat.id) : 0;
    if (by && owed > accountOf(service, by.id).balance)
      refuse(402, `Подписчикам нужно вернуть ${coins(owed / 100)} за неиспользованное время, а на балансе столько нет`);
    refund(service, sold);
  });
  events.on('leaving', ({ id, is_bot }) => {
    const votes = is_bot ? openDeals(service, `bot ${id}`) : [];
    // Nobody earns at somebody who isn't there. Prizes are still to be won.
    const months = db.all<DealRow>`SELECT * FROM deals WHERE buyer_id = ${id} AND waits AND until`;
    refund(service, [...votes, ...months]);
  });
  events.on('moved', () => {
    db.run`
      UPDATE deals SET thing = (SELECT 'message ' || new FROM moved WHERE thing = 'message ' || old)
      WHERE thing IN (SELECT 'message ' || old FROM moved)`;
  });
}
