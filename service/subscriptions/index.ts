/*
 * Sells access to channels by the month and takes it away when it runs out. A row in
 * `subscriptions` says until when somebody may read, a timer ends it, and the money is kept apart
 * from both, as one wallet deal for each month. Buying makes the deals first, then the row with
 * its timer, then the membership. Joining, losing the administrator's rank and being put out
 * arrive as events, and their handlers check or clear the same rows. Setting a price hands out
 * free months, and dropping it returns the money for months that haven't begun.
 */
import { plansOf } from '#common/account/subscription';
import { quoted } from '#common/format';
import type { Chat, ServerFrames } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { changeReaders, takeMemberOut } from '../chatlist/readers';
import { chatFor } from '../chatlist/records';
import { ownChat, seenChat } from '../chats/access';
import { join, tellChat } from '../chats/members';
import { isAdmin } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import { setting } from '../duty/settings';
import { feeOf, kopecks, sameTerms } from '../wallet/books';
import { openDeals, owes, refund, sellAhead } from '../wallet/deals';
import type { DealRow } from '../wallet/tables';
import { subOffer, subOffered } from './offer';

/** Channels that people pay for by the month. */

interface SubscriptionRow {
  chat_id: number;
  user_id: number;
  /**
   * In milliseconds. Free months are rows too, so a row doesn't prove that there is a deal behind
   * it.
   */
  until: number;
}

declare module '../chats/tables' {
  interface ChatRow {
    /** Rubles for a month. */
    sub_price?: number | null;
    /** The service's share in percent, as it was when the owner set the price. */
    sub_fee?: number;
  }
}

declare module '../base/database' {
  interface Tables {
    subscriptions: SubscriptionRow;
  }
}

declare module '../base/timers' {
  interface Due {
    'subscription ends': Pick<SubscriptionRow, 'chat_id' | 'user_id'>;
  }
}

const steps: Step[] = [
  `ALTER TABLE chats ADD COLUMN sub_price REAL;
   CREATE TABLE subscriptions (
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     until INTEGER NOT NULL,
     PRIMARY KEY (chat_id, user_id)
   ) WITHOUT ROWID;`,
  'ALTER TABLE subscriptions ADD COLUMN key TEXT',
  'ALTER TABLE subscriptions DROP COLUMN key',
  // The price of earlier subscriptions isn't known.
  `ALTER TABLE subscriptions ADD COLUMN since INTEGER NOT NULL DEFAULT 0;
   ALTER TABLE subscriptions ADD COLUMN paid INTEGER NOT NULL DEFAULT 0;
   ALTER TABLE subscriptions ADD COLUMN fee INTEGER NOT NULL DEFAULT 0;`,
  'ALTER TABLE chats ADD COLUMN sub_fee REAL',
  // Owners who set their price before this column existed were told that they get 90 %.
  'UPDATE chats SET sub_fee = 10 WHERE sub_price IS NOT NULL AND sub_fee IS NULL',
  'CREATE INDEX subscriptions_by_user ON subscriptions (user_id)',
  // Earlier payments for several months are a single deal with whoever got the money. How much of it was tied isn't known, so all
  // of it counts as tied.
  `INSERT INTO deals (buyer_id, seller_id, kind, thing, chat_id, title, paid, fee, tied, since, until, waits, at)
   SELECT user_id, seller, 'channel_sub', 'chat ' || chat_id, chat_id, title, paid, fee, paid, since, until, FALSE, since
   FROM (
     SELECT subscriptions.*, chats.title, coalesce(
       (SELECT other_id FROM entries JOIN accounts ON accounts.id = account_id
        WHERE accounts.user_id = subscriptions.user_id AND kind = 'channel_sub' AND abs(entries.created_at - since) < 1000
        ORDER BY entries.id DESC LIMIT 1),
       (SELECT user_id FROM members WHERE members.chat_id = subscriptions.chat_id AND role = 'owner')) AS seller
     FROM subscriptions JOIN chats ON chats.id = chat_id WHERE paid > 0
   ) WHERE seller IS NOT NULL;
   UPDATE subscriptions SET paid = 0, fee = 0;`,
  // Former administrators could read on for free. Now they get one free month, as members do when a channel becomes paid.
  `INSERT INTO subscriptions (chat_id, user_id, until)
     SELECT chat_id, user_id, (unixepoch() + 30 * 86400) * 1000 FROM members JOIN chats ON chats.id = chat_id
     WHERE sub_price > 0 AND role = 'member' AND NOT EXISTS (
       SELECT 1 FROM subscriptions WHERE subscriptions.chat_id = members.chat_id AND subscriptions.user_id = members.user_id);
   INSERT OR IGNORE INTO timers (name, key, at, data)
     SELECT 'subscription ends', chat_id || ' ' || user_id, until, json_object('chat_id', chat_id, 'user_id', user_id) FROM subscriptions;`,
];

const DEAREST = 100_000;

function monthsLater(time: number, months: number): number {
  // `setMonth` works in local time and returns the new time in milliseconds. It carries over the
  // year, so December plus 1 is January, and a day that the month lacks runs into the next: 31
  // January plus 1 is 3 March in a common year.
  const date = new Date(time);
  return date.setMonth(date.getMonth() + months);
}

function start(service: Service): void {
  const { db, events, realtime, routes, timers } = service;

  // Callers pass the final date, not a length: `subscribe` has already added the time that was
  // left, and `giveBackAhead` uses this to shorten a subscription.
  const lasts = (chat_id: number, user_id: number, until: number): void => {
    db.put('subscriptions', { chat_id, user_id, until });
    // The key is the two ids with a space, such as `12 7`. The handler of 'put out' cancels by the
    // same key, and the last migration step writes it too, so the format must stay equal in all
    // three places.
    timers.set('subscription ends', until, { chat_id, user_id }, `${chat_id} ${user_id}`);
  };

  /** Removes a member of a paid channel who has no subscription and isn't an administrator. */
  const needPaid = (chat: ChatRow | undefined, member: MemberRow | undefined, why: ServerFrames['notify']) => {
    // A channel that has become free, or a chat or member that is already gone, needs nothing
    // done. That makes it harmless for a timer to fire late.
    if (!chat?.sub_price || !member || isAdmin(service, member) || db.get('subscriptions', chat.id, member.user_id)) return;
    takeMemberOut(service, chat, member);
    realtime.send([member.user_id], 'chat', chatFor(service, chat, member.user_id));
    realtime.send([member.user_id], 'notify', { ...why, title: chat.title, chat_id: chat.id });
  };
  timers.on('subscription ends', ({ chat_id, user_id }) => {
    // The row must go first, or `needPaid` would find it and let the member stay.
    db.delete('subscriptions', chat_id, user_id);
    needPaid(db.get('chats', chat_id), db.get('members', chat_id, user_id), { kind: 'sub_expired' });
  });
  events.on('ranked', ({ chat, member }) => {
    const text = `Вы больше не администратор платного канала ${quoted(chat.title)}. Чтобы читать его дальше, оформите подписку`;
    needPaid(chat, member, { kind: 'broadcast', text });
  });

  // Without `buyer` these are the deals of all subscribers. The filter leaves out other kinds of
  // deals about the same chat.
  const paidBy = (chatId: number, buyer?: number): DealRow[] =>
    openDeals(service, `chat ${chatId}`, buyer).filter(({ kind }) => kind === 'channel_sub');

  /** Refunds months that haven't begun. */
  const giveBackAhead = (chatId: number): void => {
    // `waits` marks the months whose money hasn't gone to the owner yet. The month under way is
    // left as it is, paid and readable.
    const ahead = paidBy(chatId).filter(({ waits }) => waits);
    refund(service, ahead);
    // Each buyer comes up once for every refunded month, and the smallest `since` wins in whatever
    // order they come. With months from 1 February, 1 March and 1 April ahead, the end moves from
    // 1 May to 1 February, where the month already begun stops.
    for (const { buyer_id, since = 0 } of ahead)
      lasts(chatId, buyer_id, Math.min(db.get('subscriptions', chatId, buyer_id)?.until ?? since, since));
  };

  events.on('put out', ({ chat_id, user_id }) => {
    // Unlike `giveBackAhead`, this takes in the month under way as well. Somebody who merely
    // leaves doesn't lose their row and can join again without paying.
    refund(service, paidBy(chat_id, user_id));
    db.delete('subscriptions', chat_id, user_id);
    timers.cancel('subscription ends', `${chat_id} ${user_id}`);
  });
  // The sum for the question before a channel is deleted or a subscriber removed.
  routes.on('GET /api/chats/:id/owed', ({ me, id, query }) => {
    const { member } = ownChat(service, id, me);
    if (member.role !== 'owner') refuse(403, 'Это видит только владелец');
    // The wallet counts in kopecks, the answer is in rubles: 18,000 becomes 180. Without `user_id`
    // the sum is for all subscribers.
    return { amount: owes(service, me.id, id, check.number(query.get('user_id'), 0)) / 100 };
  });

  events.on('chat record', ({ record, chat }) => {
    // A free channel gets neither field, since `subOffered` then returns an empty object.
    Object.assign(record, subOffered(chat));
  });

  events.on('joined', ({ chat, member }) => {
    // The refusal makes the joining itself fail, so an invitation isn't counted as used either.
    if (chat.sub_price && !isAdmin(service, member) && !db.get('subscriptions', chat.id, member.user_id))
      refuse(402, 'Это платный канал: оформите подписку', { code: 'subscribers_only' });
  });

  const subscribe = ({ me, id, body }: OwnCall & { id: number }): number => {
    // No `seenChat`: people who were in a private paid channel, or invited to it, can subscribe without being members.
    const [chat, member] = [db.get('chats', id) ?? refuse(404, 'Чат не найден'), db.get('members', id, me.id)];
    const plan = plansOf(chat.sub_price ?? 0).find(({ months }) => months === body.months);
    if (!chat.sub_price || !plan) refuse(400, 'Такой подписки нет');
    if (isAdmin(service, member)) refuse(400, 'Администраторам подписка не нужна');
    const seller = db.number`SELECT user_id FROM members WHERE chat_id = ${id} AND role = 'owner'` || refuse(400, 'У канала нет владельца');
    // Time that is left isn't lost: with a row until 10 March, a month bought on 1 March lasts
    // until 10 April. A missing row or one in the past counts from now.
    const from = Math.max(db.get('subscriptions', id, me.id)?.until ?? 0, Date.now());
    // Both ends are counted from `from`, so one month ends exactly where the next begins, and the
    // last ends at the `until` of the row. Three months from 15 March give 15 March to 15 April,
    // to 15 May and to 15 June.
    const months = Array.from({ length: plan.months }, (_, month) => ({
      since: monthsLater(from, month),
      until: monthsLater(from, month + 1),
    }));
    const order = { buyer: me.id, seller, kind: 'channel_sub', thing: `chat ${id}`, chat_id: id, title: chat.title } as const;
    // `sub_fee` was fixed together with the price, so a later rise of the general fee doesn't cut
    // the owner's share.
    const fee = feeOf(service, 'content_fee', chat.sub_fee);
    // The price may have risen since the card was shown.
    sellAhead(service, { ...order, price: plan.total, fee, offer: subOffer(chat), mark: body.mark }, months);
    const until = monthsLater(from, plan.months);
    // This must come before 'joined' is told, because the handler above refuses whoever has no
    // row. For somebody who is a member already, the longer time is all that changes.
    lasts(id, me.id, until);
    if (!member) events.tell('joined', { chat, member: join(service, id, me.id) });
    realtime.send([me.id], 'chat', chatFor(service, chat, me.id));
    return until;
  };
  // A request that arrives twice with the same key pays once. `subscribe` therefore returns just
  // the date, and the second function makes the reply from it.
  routes.keyed('POST /api/chats/:id/subscribe', subscribe, (until, { me, id }) => ({
    chat: chatFor(service, seenChat(service, id, me).chat, me.id),
    until,
  }));

  routes.on('POST /api/chats/:id/subprice', ({ me, id, body }): Chat => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'channel' || member.role !== 'owner') refuse(403, 'Цену назначает владелец канала');
    const sub_price = body.price === 0 ? null : kopecks(body.price, 'Цена', DEAREST) / 100;
    const sub_fee = setting(service, 'content_fee');
    // Only a fee above the one that the owner was shown stops the change: 50 against 10 does, a
    // lower one doesn't. A request without `fee` isn't checked.
    sameTerms(typeof body.fee === 'number' && sub_fee > body.fee);
    const changed = changeReaders(service, chat, { sub_price, sub_fee });
    // When a channel becomes paid, its members get a free month.
    const free = db.values<number>`
      SELECT user_id FROM members
      WHERE chat_id = ${id} AND role = 'member' AND user_id NOT IN (SELECT user_id FROM subscriptions WHERE chat_id = ${id})`;
    // Members who already have a row are left out, so going from 100 to 200 rubles gives
    // subscribers nothing extra. Administrators get no row, as they read without one.
    if (sub_price) for (const user_id of free) lasts(id, user_id, monthsLater(Date.now(), 1));
    // When it becomes free, nobody has to pay for later months.
    else giveBackAhead(id);
    // The 0 is overwritten by the price of a paid channel. For a free one `subOffered` adds
    // nothing, and the 0 tells the clients that the old price is gone.
    tellChat(service, id, 'chat', { id, sub_price: 0, ...subOffered(changed) });
    return chatFor(service, changed, me.id);
  });
}

export default {
  needs: ['messages', 'wallet'],
  steps,
  start,
  talks: [
    {
      file: 'light',
      type: 'channel',
      who: 'kostya',
      chat: {
        title: 'Поймать свет',
        username: 'kostya_frames',
        is_public: true,
        sub_price: 149,
        description: 'Уроки фотографии: один снимок в неделю и честный рассказ, как он получился',
        audience: 86,
      },
      avatar: 'ridge.jpg',
    },
  ],
} satisfies Area;
