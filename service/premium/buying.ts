/*
 * Answers what a subscription costs and whether one is running, and sells terms for oneself or as
 * a gift. A purchase is checked first, then paid through the wallet, and only then granted; a gift
 * also ends up as a message in the chat with the friend.
 */
import { LENGTHS } from '#common/limits';
import type { PremiumInfo } from '#common/records/premium';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { post } from '../messages/posting';
import { accountOf } from '../wallet/books';
import { sell } from '../wallet/deals';
import { shown } from '../wallet/offers';
import { chatForGiving } from '../wallet/transfers';
import { grantPremium, planOffer, plansOf, premiumUntil } from './term';

/** Requests to buy a subscription for oneself or a friend. It never renews by itself. */
export function buying(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/premium', ({ me }): PremiumInfo => {
    // 0 means no subscription, and is left out of the answer. The balance is kept in hundredths.
    const until = premiumUntil(service, me.id);
    return { plans: plansOf(service), active: !!until, until: until || undefined, balance: accountOf(service, me.id).balance / 100 };
  });

  // A repeated request with the same key gets the first answer and isn't charged again.
  routes.keyed('POST /api/premium/buy', ({ me, body }) => {
    // Terms taken off sale are missing from plansOf, so they are refused like unknown ones.
    const plan = plansOf(service).find((one) => one.key === body.plan) ?? refuse(400, 'Такого срока нет');
    const { key, title, months, price } = plan;
    const friend =
      body.gift_to == null ? undefined : (db.get('users', check.id(body.gift_to, 'Друг')) ?? refuse(404, 'Пользователь не найден'));
    if (friend?.is_bot || friend?.id === me.id) refuse(400, 'Подарить Premium можно другому человеку');
    const text = check.text(body.message, 'Подпись к подарку', LENGTHS.caption);
    const order = { buyer: me.id, other: friend?.id, kind: 'premium', thing: `premium ${key}`, price } as const;
    // Comes before any grant: a refusal thrown here leaves the subscription as it was.
    sell(service, { ...order, ...shown(planOffer(plan), body), title: friend ? `Premium: ${title}` : title });
    if (!friend) return { until: grantPremium(service, me.id, months) };
    const chat = chatForGiving(service, me, friend);
    grantPremium(service, friend.id, months);
    const media = { gift: 'premium', name: `Premium: ${title}`, emoji: '⭐', price };
    post(service, { chat_id: chat.id, sender_id: me.id, type: 'gift', text, media });
    return {};
  });
}
