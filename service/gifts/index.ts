/*
 * Serves the shop and people's shelves of gifts: buying a gift for somebody, returning it for
 * money, passing it on and hiding it. A purchase checks the request, takes the money with `sell`,
 * puts the gift on the shelf with `grantGift` and then posts a message about it. Requests about an
 * owned gift first go through `ownGift`. The amount of tied money travels with the gift's row from
 * the sale to its return. The catalogue's editor is set up by `office`.
 */
import { LENGTHS } from '#common/limits';
import type { OwnedGift } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { setting } from '../duty/settings';
import { post } from '../messages/posting';
import { allows } from '../people/privacy';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { book } from '../wallet/books';
import { sell } from '../wallet/deals';
import { shown } from '../wallet/offers';
import { chatForGiving } from '../wallet/transfers';
import { catalogNow, giftNamed, giftOffer, lookOf } from './catalog';
import { office } from './office';
import { seedGifts } from './seed';
import { grantGift, mediaOf } from './shelf';
import { type GiftRow, steps } from './tables';

export { giftNamed, giftOffer } from './catalog';
export { grantGift } from './shelf';

/**
 * The pictures are read into the bundle at build time, keyed by path. A requested name is only
 * looked up among these keys, so no file is opened for a request.
 */
const PICTURES = import.meta.glob<string>('./art/*.svg', { query: '?raw', import: 'default', eager: true });
const PICTURE = { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=86400', 'X-Content-Type-Options': 'nosniff' };

function start(service: Service): void {
  const { db, realtime, routes } = service;
  office(service);

  routes.open('GET /gifts/:name', ({ name, response }) => {
    const picture = PICTURES[`./art/${name}`] ?? refuse(404, 'Такой картинки нет');
    response.writeHead(200, PICTURE).end(picture);
  });
  routes.on('GET /api/gifts/catalog', () => catalogNow(service));
  routes.open('GET /api/gifts/sell-info', () => ({ pct: setting(service, 'gift_sell_pct') }));

  const recordFor = (row: GiftRow, reader: UserRow): OwnedGift | undefined => {
    // A gift whose kind is gone from the catalogue has no look to show. The list leaves it out.
    const gift = giftNamed(service, row.gift);
    if (!gift) return undefined;
    const { id, user_id, from_id, serial, acquired, created_at, message, anonymous, hidden, price } = row;
    // An anonymous giver is hidden from visitors, but the owner still learns who it was.
    const giver = anonymous && user_id !== reader.id ? undefined : db.get('users', from_id);
    // The row's price comes after the look and replaces the catalogue's, so a later change of
    // price doesn't show on gifts already given.
    return { ...lookOf(gift), price, id, serial, acquired, created_at, message, hidden, from: giver && faceOf(service, giver, reader.id) };
  };

  routes.on('GET /api/users/:id/gifts', ({ me, id }) => {
    const owner = db.get('users', id) ?? refuse(404, 'Пользователь не найден');
    if (!allows(service, owner, me.id, 'gifts')) refuse(403, 'Подарки скрыты');
    const own = id === me.id;
    // Owners see their hidden gifts too. `IS NOT TRUE` also lets through rows where `hidden` was
    // never set.
    const rows = db.all<GiftRow>`SELECT * FROM gifts WHERE user_id = ${id} AND (${own} OR hidden IS NOT TRUE) ORDER BY id DESC LIMIT 500`;
    return rows.map((row) => recordFor(row, me)).filter((gift) => !!gift);
  });

  const userNamed = (id: unknown): UserRow => db.get('users', check.id(id, 'Получатель')) ?? refuse(404, 'Пользователь не найден');

  routes.keyed('POST /api/gifts/send', ({ me, body }) => {
    const to = userNamed(body.to_user_id);
    const gift = giftNamed(service, body.gift);
    // `giftNamed` also finds retired gifts, so the shop has to refuse them itself.
    if (!gift || gift.retired) refuse(404, 'Этот подарок больше не дарят');
    const message = check.text(body.message, 'Подпись', LENGTHS.caption);
    const chat = chatForGiving(service, me, to);
    const { key, name: title, price } = gift;
    // The checks above come before the payment. `tied` goes into the gift's row, from where a
    // return reads it.
    const { tied } = sell(service, {
      buyer: me.id,
      other: to.id,
      kind: 'gift',
      thing: `gift ${key}`,
      title,
      price,
      ...shown(giftOffer(gift), body),
    });
    const given = grantGift(service, to.id, gift.key, 'gift', {
      from_id: me.id,
      tied,
      message: message || undefined,
      anonymous: body.anonymous === true,
    });
    post(service, { chat_id: chat.id, sender_id: me.id, type: 'gift', text: message, media: mediaOf(service, given) });
    // The number of copies left has changed for everybody who has the shop open.
    if (gift.limit) realtime.send(realtime.connected(), 'gifts_changed', {});
  });

  const ownGift = (id: number, me: UserRow): GiftRow => {
    const row = db.get('gifts', id);
    // Somebody else's gift gets the same answer as a missing one.
    return row?.user_id === me.id ? row : refuse(404, 'Этого подарка у вас уже нет');
  };

  routes.keyed('POST /api/gifts/:id/convert', ({ me, id, body }) => {
    const { gift, price, tied } = ownGift(id, me);
    // Rubles times percent gives kopecks: at 80 percent, a gift of 75 rubles returns 75 × 80 =
    // 6000 kopecks, or 60 rubles.
    const amount = Math.round(price * setting(service, 'gift_sell_pct'));
    // `body.price` is the sum in rubles that the person was shown. Only a lower amount is refused;
    // a higher one is simply paid.
    if (typeof body.price === 'number' && amount < Math.round(body.price * 100))
      refuse(409, 'Сейчас за подарок дают меньше. Посмотрите сумму и попробуйте ещё раз');
    // `editions` isn't lowered, so the number of a returned copy is not given out again.
    db.delete('gifts', id);
    book(service, [
      { account: 'sales', amount: -amount, kind: 'gift_sell', other_id: me.id },
      { account: me.id, amount, kind: 'gift_sell', comment: giftNamed(service, gift)?.name, tied },
    ]);
    return { amount: amount / 100 };
  });

  routes.keyed('POST /api/gifts/:id/transfer', ({ me, id, body }) => {
    const row = ownGift(id, me);
    const to = userNamed(body.to_user_id);
    const chat = chatForGiving(service, me, to);
    // The message and the giver's name stay with the first owner.
    const { gift, serial, price, tied } = row;
    // The old row must go first: the index `gifts_by_serial` allows a number only once per gift.
    // The new row bypasses `grantGift`, because no new copy is issued.
    db.delete('gifts', id);
    const given = db.add('gifts', {
      user_id: to.id,
      gift,
      serial,
      price,
      tied,
      acquired: 'transfer',
      from_id: me.id,
      created_at: Date.now(),
    });
    post(service, { chat_id: chat.id, sender_id: me.id, type: 'gift', media: mediaOf(service, given) });
  });

  routes.on('POST /api/gifts/:id/hide', ({ me, id, body }) => {
    db.change('gifts', ownGift(id, me), { hidden: check.flag(body.hidden, 'Скрыть') });
  });
}

export default {
  needs: ['wallet'],
  steps,
  start,
  notes: {
    // The key of a gift, and whether it is anonymous: "diamond", "rose secretly".
    gift: (_, value) => {
      // Without a second word `secretly` is undefined, which makes `anonymous` false.
      const [gift, secretly] = value.split(' ');
      return ['gift', { gift, anonymous: !!secretly }];
    },
  },
  seed: seedGifts,
} satisfies Area;
