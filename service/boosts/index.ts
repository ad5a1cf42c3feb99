/*
 * Keeps votes as rows in `boosts` and serves the requests to see, give, take back and buy them. A
 * request names a chat or bot, which becomes an `Aim`; the level is counted from the rows each
 * time and isn't stored. Changes made here go through `changeVotes`, which compares the level
 * before and after and tells others when it differs. Free votes take up a person's slots, while
 * bought ones cost money and may end by a timer. When a subscription ends, an event removes the
 * free votes beyond the first.
 */
import type { BoostStatus, MyBoost, MyBoosts, Target } from '#common/records/boosts';
import { needUnbanned } from '../auth/sessions';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { seenChat } from '../chats/access';
import type { ChatRow } from '../chats/tables';
import { setting } from '../duty/settings';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { premiumUntil } from '../premium/term';
import { sell } from '../wallet/deals';
import { markOf, type Offer, shown } from '../wallet/offers';
import { type Aim, aimOf, changeVotes, here, LEVELS, levelOf, looksOf, PERKS, votesOf } from './levels';
import { looks } from './looks';
import { seedVotes } from './seed';
import { type BoostRow, steps } from './tables';

/** People vote for groups, channels and bots, which reach levels and get new looks with them. */

declare module '../base/timers' {
  // Adds the timer's name and data to the shared type. The id is that of the row in `boosts`.
  interface Due {
    'votes end': { id: number };
  }
}

const DAY = 86_400_000;
/** Votes that never end count as used up after a year when it comes to a refund. */
const FOR_GOOD = 365 * DAY;

function start(service: Service): void {
  const { db, events, routes, timers } = service;

  /** What somebody wants to vote for, with its title. They must be able to see it. */
  const aimed = (type: string, id: number, me: UserRow): Aim & { title: string } => {
    const kind = check.oneOf<Target>(type, ['chat', 'bot'], 'Голоса');
    if (kind === 'chat') {
      const { chat } = seenChat(service, id, me);
      if (chat.type !== 'group' && chat.type !== 'channel') refuse(400, 'Голосовать можно за группы и каналы');
      return { type: kind, id, title: chat.title };
    }
    const bot = db.get('users', id);
    // Ordinary users and deleted bots get the same 404 as an unknown id.
    return bot?.is_bot && !bot.gone ? { type: kind, id, title: bot.name } : refuse(404, 'Бот не найден');
  };
  // The offer for a single vote. The status answer sends its mark, and a purchase builds the offer
  // anew and hands it to `shown` with the request's body, so both must use the same fields.
  const voteOffer = ({ title }: { title: string }): Offer => ({
    price: setting(service, 'vote_price'),
    what: { title, days: setting(service, 'vote_days') },
  });
  const slotsOf = ({ id }: UserRow): number => (premiumUntil(service, id) ? 3 : 1);
  // Free votes are stored without `bought`, so the column is NULL. `IS NOT TRUE` includes NULL,
  // while `NOT bought` would skip these rows.
  const usedBy = ({ id }: UserRow): number => db.number`SELECT sum(count) FROM boosts WHERE user_id = ${id} AND bought IS NOT TRUE`;

  routes.on('GET /api/boosts/:type/:id', ({ me, type, id }): BoostStatus => {
    const aim = aimed(type, id, me);
    const level = levelOf(service, aim);
    const offer = voteOffer(aim);
    // `prev` and `next` are the thresholds around the present level: 34 votes are level 4, between
    // 30 and 50. Level 0 has no `prev` and the top level no `next`, and both then become 0.
    // `my_votes` includes the bought ones, but `used` doesn't.
    return {
      level,
      votes: votesOf(service, aim),
      prev: LEVELS[level - 1] ?? 0,
      next: LEVELS[level] ?? 0,
      slots: slotsOf(me),
      used: usedBy(me),
      my_votes: db.number`SELECT sum(count) FROM boosts WHERE user_id = ${me.id} AND ${here(aim)}`,
      my_paid: db.number`SELECT sum(count) FROM boosts WHERE user_id = ${me.id} AND bought AND ${here(aim)}`,
      buy: { price: offer.price, days: setting(service, 'vote_days'), most: setting(service, 'vote_most'), mark: markOf(offer) },
      premium: !!premiumUntil(service, me.id),
      perks: PERKS[aim.type],
      levels: LEVELS,
    };
  });

  // The type picks the column, `chat_id` or `bot_id`. The table's check demands exactly one of
  // them.
  const give = (me: UserRow, { type, id }: Aim, vote: { count: number; bought?: boolean; until?: number }) =>
    db.add('boosts', { user_id: me.id, [`${type}_id`]: id, ...vote });

  routes.keyed('POST /api/boosts/:type/:id', ({ me, type, id }) => {
    const aim = aimed(type, id, me);
    const slots = slotsOf(me);
    // Slots are counted over all chats and bots together, so a vote elsewhere can be the reason
    // for a refusal here.
    if (usedBy(me) >= slots)
      refuse(
        409,
        slots > 1 ? 'Вы отдали все свои голоса. Заберите один в другом месте' : 'Вы уже отдали свой голос. С Premium их будет 3',
        { code: slots > 1 ? 'no_votes' : 'more_votes_with_premium' },
      );
    // A free vote is a row of its own with a count of 1. Taking back and the end of the
    // subscription delete whole rows and rely on this.
    return { level: changeVotes(service, aim, () => give(me, aim, { count: 1 })) };
  });

  // Votes can be taken back even from a chat that the voter can't see any more.
  routes.keyed('DELETE /api/boosts/:type/:id', ({ me, type, id }) => {
    const aim = { type: check.oneOf<Target>(type, ['chat', 'bot'], 'Голоса'), id };
    // The newest free vote goes first. Ids start at 1, so a falsy result means that there is none.
    const free = db.number`SELECT id FROM boosts WHERE user_id = ${me.id} AND bought IS NOT TRUE AND ${here(aim)} ORDER BY id DESC LIMIT 1`;
    if (!free) refuse(404, 'Здесь нет ваших голосов');
    return { level: changeVotes(service, aim, () => db.delete('boosts', free)) };
  });

  routes.keyed('POST /api/boosts/:type/:id/buy', ({ me, type, id, body }) => {
    const aim = aimed(type, id, me);
    if (aim.type === 'bot') needUnbanned(db, id);
    const count = check.id(body.count, 'Голоса');
    const most = setting(service, 'vote_most');
    if (count < 1 || count > most) refuse(400, `Голоса: от 1 до ${most}`);
    const offer = voteOffer(aim);
    const days = setting(service, 'vote_days');
    const since = Date.now();
    // A setting of 0 days means votes without an end: the row gets no `until`, and no timer is
    // set.
    const until = days ? since + days * DAY : undefined;
    // `thing` has the form `chat 12` or `bot 12`, the same that the step in tables.ts writes for
    // earlier purchases.
    const order = {
      buyer: me.id,
      kind: 'shop',
      thing: `${aim.type} ${id}`,
      chat_id: aim.type === 'chat' ? id : undefined,
      title: `Голоса: ${aim.title}`,
      price: count * offer.price,
    } as const;
    // The sale comes before the votes, so a refused payment throws before any row is added.
    sell(service, { ...order, ...shown(offer, body) }, { since, until: until ?? since + FOR_GOOD });
    return {
      level: changeVotes(service, aim, () => {
        // The row must exist first, because the timer needs its id to find the votes when they
        // end.
        const bought = give(me, aim, { count, bought: true, until });
        if (until) timers.set('votes end', until, { id: bought.id });
      }),
    };
  });

  timers.on('votes end', ({ id }) => {
    const vote = db.get('boosts', id);
    // The row may be gone by then, for instance deleted along with its chat, and `aimOf` would
    // fail without one.
    if (vote) changeVotes(service, aimOf(vote), () => db.delete('boosts', id));
  });

  // Without the subscription, only the first free vote stays.
  events.on('premium ended', ({ id }) => {
    // SQLite accepts OFFSET only after LIMIT, and -1 means no limit. Of the rows 11, 12 and 15,
    // this returns 12 and 15.
    const given = db.all<BoostRow>`SELECT * FROM boosts WHERE user_id = ${id} AND bought IS NOT TRUE ORDER BY id LIMIT -1 OFFSET 1`;
    // Rows go one at a time, since they can belong to different chats and bots, whose levels must
    // be compared and announced separately.
    for (const vote of given) changeVotes(service, aimOf(vote), () => db.delete('boosts', vote.id));
  });

  routes.on('GET /api/boosts/mine', ({ me }): MyBoosts => {
    // Bought votes with different ends are listed apart.
    const given = db.all<Pick<BoostRow, 'chat_id' | 'bot_id' | 'bought' | 'until'> & { votes: number }>`
      SELECT chat_id, bot_id, bought, until, sum(count) AS votes FROM boosts
      WHERE user_id = ${me.id} GROUP BY chat_id, bot_id, bought IS TRUE, until ORDER BY min(id)`;
    // `chat_id` and `bot_id` stay in `row` for `aimOf` and don't reach the answer.
    const list = given.map(({ votes, bought, until, ...row }): MyBoost => {
      const aim = aimOf(row);
      const level = levelOf(service, aim);
      if (aim.type === 'bot') {
        const face = faceOf(service, db.get('users', aim.id) as UserRow);
        // The aim is spread after the face, so its `type` and `id` win over fields of the same
        // name.
        return { ...face, ...aim, title: face.name, level, votes, bought: !!bought, until };
      }
      const chat = db.get('chats', aim.id) as ChatRow;
      // People who have left a private chat don't see its title, but can take their vote back.
      if (!chat.is_public && !db.get('members', chat.id, me.id)) return { ...aim, title: 'Закрытый чат', avatar: null, level, votes };
      const { title, avatar, color, verified } = chat;
      // The looks pass through `looksOf`, so the list shows only what the chat's level or the
      // staff allows.
      return { ...aim, title, avatar, color, verified, ...looksOf(chat, level), level, votes, bought: !!bought, until };
    });
    return { list, slots: slotsOf(me) };
  });

  looks(service);
}

export default { needs: ['messages', 'premium', 'wallet', 'bots'], steps, start, seed: seedVotes } satisfies Area;
