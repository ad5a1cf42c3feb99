import { randomInt } from 'node:crypto';
import type { Service } from '../base/service';
import { seeing } from '../chats/members';
import { grantGift } from '../gifts';
import { changeMedia, post } from '../messages/posting';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { grantPremium } from '../premium';
import { openDeals, pass, refund } from '../wallet/deals';
import type { GiveawayRow } from './tables';

/** Some random items of a list. */
function pick<T>(all: T[], count: number): T[] {
  const rest = [...all];
  return Array.from({ length: Math.min(count, rest.length) }, () => rest.splice(randomInt(rest.length), 1)[0]);
}

/** Draws the winners and gives them their prizes. The organizer gets back the money for the others. */
export function draw(service: Service, giveaway: GiveawayRow): void {
  const { db, realtime } = service;
  const { id, chat_id, user_id, winners, cost, gift, media, message_id } = giveaway;
  const { title, kind, prize, prize_info } = media;
  db.change('giveaways', giveaway, { drawn: true });
  const topic_id = db.get('topics', giveaway.topic_id)?.id;
  const joined = db.all<UserRow>`
    SELECT users.* FROM entrants
    JOIN users ON users.id = entrants.user_id
    JOIN members ON members.chat_id = ${chat_id} AND members.user_id = users.id
    WHERE giveaway_id = ${id} AND entrants.gone IS NOT TRUE AND users.id NOT IN (SELECT user_id FROM account_bans)`;
  // People who can't read the chat any more don't take part.
  const readers = new Set(
    seeing(
      service,
      chat_id,
      topic_id,
      joined.map((user) => user.id),
    ),
  );
  const entrants = joined.filter((user) => readers.has(user.id));
  const lucky = pick(entrants, winners);

  const prizes = openDeals(service, `giveaway ${id}`);
  for (const [at, { id: winner }] of lucky.entries()) {
    const { tied } = pass(service, prizes[at], kind === 'coins' ? winner : undefined);
    if (kind === 'coins') realtime.send([winner], 'notify', { kind: 'giveaway_won', amount: prize, title, chat_id });
    if (kind === 'premium') grantPremium(service, winner, prize_info?.months ?? 1);
    // Its price is what the organizer paid, not today's.
    if (gift) grantGift(service, winner, gift, 'giveaway', { tied, price: cost / 100 });
  }
  refund(service, prizes.slice(lucky.length));

  // The chat or the topic may be deleted by now. A hidden topic's result is for nobody else.
  if (!db.get('chats', chat_id) || topic_id !== giveaway.topic_id) return;
  const result = lucky.map((user) => faceOf(service, user));
  changeMedia(service, message_id, { count: entrants.length, status: 'done', result });
  post(service, {
    chat_id,
    sender_id: user_id,
    type: 'giveaway_result',
    topic_id,
    media: { giveaway_id: id, title, kind, prize, prize_info, winners_list: result, entries: entrants.length },
  });
}
