/*
 * Lets administrators of group chats hold paid giveaways, from the posted card to the scheduled
 * draw. Creating one works out the prize, has `open` store the row, hold the money and set the
 * timer, and then posts a card whose message id is written back to the row. Joining adds a row to
 * `entrants`, and leaving the chat marks it as gone; both then refresh the number on the card.
 * When the timer goes off, an undrawn giveaway is handed to `draw`. Seeding goes through `open`
 * too, but for cards that already exist.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import type { GiveawayMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import { mayWrite, ownChat } from '../chats/access';
import { need } from '../chats/rights';
import { giftNamed, giftOffer } from '../gifts';
import { ownMessage } from '../messages/access';
import { changeMedia } from '../messages/posting';
import { say } from '../messages/saying';
import type { MessageRow } from '../messages/tables';
import { faceOf } from '../people/records';
import { planOffer, plansOf } from '../premium';
import { kopecks } from '../wallet/books';
import { hold, type Order } from '../wallet/deals';
import { type Offer, shown } from '../wallet/offers';
import { draw } from './draw';
import { type EntrantRow, type GiveawayRow, steps } from './tables';

const HOUR = 3_600_000;
/**
 * In hours, the unit of `hours` in the request: 30 days make 720.
 */
const LONGEST = 30 * 24;

/**
 * Its parts go separate ways: `kind`, `prize` and `prize_info` into the media of the card, `cost`
 * and `gift` into the row, and `offer` into the order.
 */
interface Prize extends Pick<GiveawayMedia, 'kind' | 'prize' | 'prize_info'>, Pick<GiveawayRow, 'cost' | 'gift'> {
  offer: Offer | null;
}

/** The prize for each winner, and its cost in kopecks. */
function prizeOf(service: Service, body: Body): Prize {
  const kind = check.oneOf(body.kind, ['coins', 'premium', 'gift'], 'Приз');
  if (kind === 'coins') {
    const cost = kopecks(body.prize, 'Приз', 100_000);
    // A cost of 25000 kopecks shows as a prize of 250.
    return { kind, prize: cost / 100, cost, offer: null };
  }
  if (kind === 'premium') {
    const plan = plansOf(service).find(({ key }) => key === body.item) ?? refuse(400, 'Выберите срок Premium');
    // Multiplying by 100 can miss a whole number, as 19.99 * 100 gives 1998.9999999999998, so the
    // product is rounded to whole kopecks.
    return { kind, prize_info: { months: plan.months }, cost: Math.round(plan.price * 100), offer: planOffer(plan) };
  }
  const gift = giftNamed(service, body.item);
  // Gifts with a limit and retired ones are refused like an unknown key. `refuse` must throw,
  // since the gift is taken apart right after.
  if (!gift || gift.limit || gift.retired) refuse(400, 'Выберите подарок');
  const { key, name, emoji, bg, price } = gift;
  return { kind, prize_info: { name, emoji, bg }, cost: Math.round(price * 100), gift: key, offer: giftOffer(gift) };
}

/**
 * Numbers sent as text, such as "5", fail as well, and both ends of the range are allowed: with
 * `most` at 720, 720 passes and 721 is refused.
 */
const whole = (value: unknown, what: string, most: number): number =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= most
    ? (value as number)
    : refuse(400, `${what}: от 1 до ${most}`);

/** Takes the money for all prizes and holds it until the draw. */
function open(service: Service, fields: Omit<GiveawayRow, 'id'>, card: Pick<Order, 'offer' | 'mark'>): GiveawayRow {
  const { db, timers } = service;
  const { chat_id, user_id, winners, cost, media } = fields;
  // The row comes first because its id names the order and the timer.
  const giveaway = db.add('giveaways', fields);
  const order = { buyer: user_id, kind: 'giveaway', thing: `giveaway ${giveaway.id}`, chat_id, title: media.title } as const;
  // `cost` is per winner and in kopecks, while the price covers all winners: 3 of them at 25000
  // make 750. The array has an entry for each winner.
  hold(service, { ...order, ...card, price: (cost * winners) / 100 }, Array(winners).fill({}));
  timers.set('giveaway ends', media.ends_at as number, giveaway.id, giveaway.id);
  return giveaway;
}

function start(service: Service): void {
  const { db, events, routes, timers } = service;

  routes.keyed('POST /api/chats/:id/giveaways', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.pair) refuse(403, 'Розыгрыши проводят в группах и каналах');
    need(service, chat, member, 'change_info', 'Розыгрыши проводят администраторы');
    const topic_id = mayWrite(service, chat, member, body.topic_id);
    // What remains in `prize` is spread into the media, so whatever doesn't belong on the card has
    // to be taken out here.
    const { cost, gift, offer, ...prize } = prizeOf(service, body);
    const winners = whole(body.winners, 'Победителей', MOST_OF.winners);
    const ends_at = Date.now() + whole(body.hours, 'Длительность в часах', LONGEST) * HOUR;
    const title = check.text(body.title, 'Название', LENGTHS.giveaway) || 'Розыгрыш';
    const media: GiveawayMedia = { ...prize, winners, title, ends_at };
    // The card needs the id of this row, and if holding the money throws, nothing has been posted
    // yet.
    const giveaway = open(service, { chat_id: id, topic_id, user_id: me.id, gift, winners, cost, media }, shown(offer, body));
    const message = say(
      service,
      { chat, member },
      {
        chat_id: id,
        sender_id: me.id,
        type: 'giveaway',
        topic_id,
        media: { ...media, giveaway_id: giveaway.id, count: 0 },
      },
    );
    // Joining and `tellCount` find the card through this id, which exists only once the message
    // does.
    db.change('giveaways', giveaway, { message_id: message.id });
  });

  events.on('gift promised', (asked) => {
    // A yes that is already there stays, and then the query is skipped.
    asked.promised ||= !!db.number`SELECT 1 FROM giveaways WHERE gift = ${asked.key} AND drawn IS NOT TRUE`;
  });

  timers.on('giveaway ends', (id) => {
    const giveaway = db.get('giveaways', id);
    // A drawn giveaway is passed over, so a timer that goes off again doesn't draw twice.
    if (giveaway && !giveaway.drawn) draw(service, giveaway);
  });

  routes.on('GET /api/giveaways/:id', ({ me, id }) => {
    const entrant = db.get('entrants', id, me.id);
    // Without a row both are false; `gone` turns a participant from joined into left.
    return { joined: !!entrant && !entrant.gone, left: !!entrant?.gone };
  });

  const count = (id: number): number => db.number`SELECT count(*) FROM entrants WHERE giveaway_id = ${id} AND gone IS NOT TRUE`;
  /** Updates the number of participants in the giveaway's message. */
  const tellCount = ({ id, message_id }: GiveawayRow) => changeMedia(service, message_id, { count: count(id) });

  routes.on('POST /api/giveaways/:id/join', ({ me, id }) => {
    const giveaway = db.get('giveaways', id) ?? refuse(404, 'Розыгрыш не найден');
    ownMessage(service, giveaway.message_id ?? 0, me);
    if (giveaway.drawn) refuse(400, 'Розыгрыш уже завершён');
    if (giveaway.user_id === me.id) refuse(403, 'Организатор не участвует в своём розыгрыше');
    const entrant = db.get('entrants', id, me.id);
    // This has to come before the next check, which would otherwise tell someone who left and came
    // back that they take part already.
    if (entrant?.gone) refuse(403, 'Вы выходили из чата, поэтому участвовать в этом розыгрыше нельзя', { code: 'left_before' });
    // A repeated request adds no second row, which the primary key would refuse, and still gets
    // the current count.
    if (entrant) return { count: count(id), already: true };
    db.add('entrants', { giveaway_id: id, user_id: me.id });
    tellCount(giveaway);
    return { count: count(id), already: false };
  });

  events.on('left', ({ chat, member }) => {
    const joined = db.all<GiveawayRow>`
      SELECT giveaways.* FROM giveaways JOIN entrants ON giveaway_id = giveaways.id
      WHERE chat_id = ${chat.id} AND drawn IS NOT TRUE AND entrants.user_id = ${member.user_id} AND gone IS NOT TRUE`;
    for (const giveaway of joined) {
      // The row is marked instead of deleted, because it is what bars the person from joining
      // again.
      db.change('entrants', db.get('entrants', giveaway.id, member.user_id) as EntrantRow, { gone: true });
      tellCount(giveaway);
    }
  });
}

export default {
  needs: ['messages', 'wallet', 'premium', 'gifts'],
  steps,
  start,
  notes: {
    giveaway: ({ now }, value) => {
      // '500 3 | Title' gives a prize of 500 for each of 3 winners.
      const [sum, title] = value.split(' | ');
      const [prize, winners] = sum.split(' ').map(Number);
      return ['giveaway', { kind: 'coins', prize, winners, title, ends_at: now + 47 * HOUR }];
    },
    results: (seed, value) => {
      const [months, title, names] = value.split(' | ');
      const winners_list = names.split(' ').map((name) => faceOf(seed.service, seed.user(name)));
      return ['giveaway_result', { kind: 'premium', prize_info: { months: Number(months) }, title, winners_list, entries: 38 }];
    },
  },
  seed(seed) {
    const { service } = seed;
    const { db } = service;
    // Anya should find giveaways that she can still join.
    const { id: anya } = seed.user('anya');
    for (const message of db.all<MessageRow>`SELECT * FROM messages WHERE type = 'giveaway'`) {
      const { id: message_id, chat_id, sender_id = 0 } = message;
      const media = message.media as GiveawayMedia;
      const { prize = 0, winners = 1 } = media;
      // The card is there before the giveaway, so its id goes straight into the row. The prize is
      // in whole units and the cost in kopecks, hence the factor of 100.
      const { id } = open(service, { chat_id, message_id, user_id: sender_id, winners, cost: prize * 100, media }, { offer: null });
      const count = db.run`INSERT INTO entrants (giveaway_id, user_id)
        SELECT ${id}, user_id FROM members WHERE chat_id = ${chat_id} AND role = 'member' AND user_id <> ${anya}`;
      // The card gets what could not be known before: the id that `open` has just made, and the
      // number of entrants.
      db.change('messages', message, { media: { ...media, giveaway_id: id, count } });
    }
  },
} satisfies Area;
