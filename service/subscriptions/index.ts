import { plansOf } from '#common/account/subscription';
import { coins } from '#common/money';
import type { Chat } from '#common/types';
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
import type { ChatRow } from '../chats/tables';
import { setting } from '../duty/settings';
import { accountOf, kopecks, refund, sameTerms, sell } from '../wallet/books';

/** Channels that only those can read who pay for it. */

interface SubscriptionRow {
  chat_id: number;
  user_id: number;
  until: number;
  /** Kopecks that were paid for the time from then on, and what the service has kept of them. */
  since: number;
  paid: number;
  fee: number;
}

declare module '../chats/tables' {
  interface ChatRow {
    /** Rubles for a month. */
    sub_price?: number | null;
    /** The percent that the service keeps of it: what held when the owner named the price. */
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
  // Nobody knows what the earlier ones have cost.
  `ALTER TABLE subscriptions ADD COLUMN since INTEGER NOT NULL DEFAULT 0;
   ALTER TABLE subscriptions ADD COLUMN paid INTEGER NOT NULL DEFAULT 0;
   ALTER TABLE subscriptions ADD COLUMN fee INTEGER NOT NULL DEFAULT 0;`,
  'ALTER TABLE chats ADD COLUMN sub_fee REAL',
  // Owners who named their price before this column came were told that they get 90 %.
  'UPDATE chats SET sub_fee = 10 WHERE sub_price IS NOT NULL AND sub_fee IS NULL',
  'CREATE INDEX subscriptions_by_user ON subscriptions (user_id)',
];

const DEAREST = 100_000;

function monthsLater(time: number, months: number): number {
  const date = new Date(time);
  return date.setMonth(date.getMonth() + months);
}

/** What is left of a payment, as much as of its time. */
function unused({ until, since, paid, fee }: SubscriptionRow): Pick<SubscriptionRow, 'paid' | 'fee'> {
  const share = Math.max(until - Date.now(), 0) / (until - since);
  return { paid: Math.floor(paid * share), fee: Math.floor(fee * share) };
}

function start(service: Service): void {
  const { db, events, realtime, routes, timers } = service;

  const extend = ({ id }: ChatRow, user_id: number, months: number, { paid, fee } = { paid: 0, fee: 0 }): number => {
    const [now, before] = [Date.now(), db.get('subscriptions', id, user_id)];
    const rest = before && unused(before);
    const until = monthsLater(Math.max(before?.until ?? 0, now), months);
    db.put('subscriptions', { chat_id: id, user_id, until, since: now, paid: paid + (rest?.paid ?? 0), fee: fee + (rest?.fee ?? 0) });
    timers.set('subscription ends', until, { chat_id: id, user_id }, `${id} ${user_id}`);
    return until;
  };

  timers.on('subscription ends', ({ chat_id, user_id }) => {
    db.delete('subscriptions', chat_id, user_id);
    const [chat, member] = [db.get('chats', chat_id), db.get('members', chat_id, user_id)];
    if (!chat?.sub_price || !member || isAdmin(member)) return;
    takeMemberOut(service, chat, member);
    realtime.send([user_id], 'chat', chatFor(service, chat, user_id));
    realtime.send([user_id], 'notify', { kind: 'sub_expired', title: chat.title, chat_id });
  });

  const subscriptionsTo = (chatId: number) => db.all<SubscriptionRow>`SELECT * FROM subscriptions WHERE chat_id = ${chatId}`;
  /** Kopecks of the owner that go back with these. */
  const owedFor = (subscriptions: SubscriptionRow[]): number =>
    subscriptions.map(unused).reduce((sum, { paid, fee }) => sum + paid - fee, 0);

  /** Gives somebody back what they haven't used. */
  const giveBack = (chat: ChatRow, subscription: SubscriptionRow): void => {
    const { user_id: buyer } = subscription;
    const seller = db.number`SELECT user_id FROM members WHERE chat_id = ${chat.id} AND role = 'owner'`;
    const earned = refund(service, { buyer, seller, ...unused(subscription), comment: chat.title });
    db.delete('subscriptions', chat.id, buyer);
    timers.cancel('subscription ends', `${chat.id} ${buyer}`);
    if (earned) events.tell('earned', { chat_id: chat.id, source: 'subscriptions', amount: -earned });
  };
  events.on('chat ends', ({ chat, by }) => {
    const subscriptions = subscriptionsTo(chat.id);
    const owed = owedFor(subscriptions);
    if (by && owed > accountOf(service, by.id).balance)
      refuse(402, `Подписчикам нужно вернуть ${coins(owed / 100)} за неиспользованное время, а на балансе столько нет`);
    for (const subscription of subscriptions) giveBack(chat, subscription);
  });
  events.on('kept out', ({ chat_id, user_id }) => {
    const [chat, subscription] = [db.get('chats', chat_id), db.get('subscriptions', chat_id, user_id)];
    if (chat && subscription) giveBack(chat, subscription);
  });
  // What the question says before a channel is deleted, or one of its subscribers is kept out.
  routes.on('GET /api/chats/:id/owed', ({ me, id, query }) => {
    const { chat, member } = ownChat(service, id, me);
    if (member.role !== 'owner') refuse(403, 'Это видит только владелец');
    const only = check.number(query.get('user_id'), 0);
    return { amount: owedFor(subscriptionsTo(chat.id).filter(({ user_id }) => !only || user_id === only)) / 100 };
  });

  events.on('chat record', ({ record, chat }) => {
    if (chat.sub_price) record.sub_price = chat.sub_price;
  });

  events.on('joined', ({ chat, member }) => {
    if (chat.sub_price && !isAdmin(member) && !db.get('subscriptions', chat.id, member.user_id))
      refuse(402, 'Это платный канал: оформите подписку', { code: 'subscribers_only' });
  });

  const subscribe = ({ me, id, body }: OwnCall & { id: number }): number => {
    // Those who were invited to a channel that isn't public, or were in it, find its door here: it opens to whoever pays.
    const [chat, member] = [db.get('chats', id) ?? refuse(404, 'Чат не найден'), db.get('members', id, me.id)];
    const plan = plansOf(chat.sub_price ?? 0).find(({ months }) => months === body.months);
    if (!chat.sub_price || !plan) refuse(400, 'Такой подписки нет');
    // The owner may have raised it while somebody was making up their mind.
    if (typeof body.price === 'number' && plan.total > body.price) refuse(409, 'Цена подписки изменилась. Посмотрите её ещё раз');
    if (isAdmin(member)) refuse(400, 'Администраторам подписка не нужна');
    const seller = db.number`SELECT user_id FROM members WHERE chat_id = ${id} AND role = 'owner'`;
    const order = { buyer: me.id, seller, price: plan.total, told: chat.sub_fee, comment: chat.title };
    const amount = sell(service, { ...order, kind: 'channel_sub' });
    events.tell('earned', { chat_id: id, source: 'subscriptions', amount });
    const paid = Math.round(plan.total * 100);
    const until = extend(chat, me.id, plan.months, { paid, fee: paid - amount });
    if (!member) events.tell('joined', { chat, member: join(service, id, me.id) });
    realtime.send([me.id], 'chat', chatFor(service, chat, me.id));
    return until;
  };
  routes.keyed('POST /api/chats/:id/subscribe', subscribe, (until, { me, id }) => ({
    chat: chatFor(service, seenChat(service, id, me).chat, me.id),
    until,
  }));

  routes.on('POST /api/chats/:id/subprice', ({ me, id, body }): Chat => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type !== 'channel' || member.role !== 'owner') refuse(403, 'Цену назначает владелец канала');
    const sub_price = body.price === 0 ? null : kopecks(body.price, 'Цена', DEAREST) / 100;
    const sub_fee = setting(service, 'content_fee');
    sameTerms(typeof body.fee === 'number' && sub_fee > body.fee);
    const changed = changeReaders(service, chat, { sub_price, sub_fee });
    // Members from before there was a price get their first month free.
    const free = db.values<number>`
      SELECT user_id FROM members
      WHERE chat_id = ${id} AND role = 'member' AND user_id NOT IN (SELECT user_id FROM subscriptions WHERE chat_id = ${id})`;
    if (sub_price) for (const user_id of free) extend(changed, user_id, 1);
    tellChat(service, id, 'chat', { id, sub_price: sub_price ?? 0 });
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
