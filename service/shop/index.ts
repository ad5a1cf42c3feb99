/*
 * Sells frames and backgrounds, and lets buyers wear a frame. The catalogue sends every item with
 * a mark of its offer; buying passes the request through the wallet's sell and then records the
 * key in shop_bought, which equipping later consults. The frame being worn is kept on the user and
 * copied into their face record. Official sticker packs and their administration are attached here
 * too.
 */
import type { ShopCatalog, ShopItem } from '#common/records/shop';
import { refuse } from '../base/refusal';
import type { Seed } from '../base/seed';
import type { Area, Service } from '../base/service';
import { tellOthers } from '../people/presence';
import { sell } from '../wallet/deals';
import { markOf, type Offer, shown } from '../wallet/offers';
import { GOODS } from './goods';
import { keeping, steps as keepingSteps } from './keeping';
import { officialPacks } from './officialpacks';

/** A frame or background that somebody has bought. */
interface BoughtRow {
  user_id: number;
  /**
   * A key from GOODS, which lives in code, so the database can't check it.
   */
  item: string;
}

declare module '../base/database' {
  interface Tables {
    shop_bought: BoughtRow;
  }
}

declare module '../people/tables' {
  interface UserRow {
    /** The frame around their avatar. */
    frame?: string | null;
  }
}

const steps = [
  `CREATE TABLE shop_bought (
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     item TEXT NOT NULL,
     PRIMARY KEY (user_id, item)
   ) WITHOUT ROWID;
   ALTER TABLE users ADD COLUMN frame TEXT;`,
  ...keepingSteps,
];

/**
 * Used both for the mark in the catalogue and for the purchase, so that the two describe the same
 * price, title and look.
 */
const offerOf = ({ price, title, css }: ShopItem): Offer => ({ price, what: { title, css } });

/** The service's own shop: frames, backgrounds and sticker packs. */
function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  routes.on(
    'GET /api/shop',
    ({ me }): ShopCatalog => ({
      items: GOODS.map((item) => ({ ...item, mark: markOf(offerOf(item)) })),
      owned: db.values`SELECT item FROM shop_bought WHERE user_id = ${me.id}`,
      frame: me.frame,
    }),
  );

  routes.keyed('POST /api/shop/buy', ({ me, body }) => {
    const item = GOODS.find((one) => one.key === body.item) ?? refuse(404, 'Этого больше нет в магазине');
    const { key, title, price } = item;
    // Somebody who already has the item isn't charged again.
    if (db.get('shop_bought', me.id, key)) return;
    // Payment comes first: if sell throws, the item isn't recorded.
    sell(service, { buyer: me.id, kind: 'shop', thing: `good ${key}`, title, price, ...shown(offerOf(item), body) });
    db.add('shop_bought', { user_id: me.id, item: key });
  });

  routes.on('POST /api/shop/equip', ({ me, body }) => {
    // An unknown key or that of a background becomes null here. No purchase has a null item, so
    // the check below refuses it; an explicit null in the request skips the check and takes the
    // frame off.
    const frame = GOODS.find(({ key, type }) => type === 'frame' && key === body.frame)?.key ?? null;
    if (body.frame !== null && !db.get('shop_bought', me.id, frame)) refuse(403, 'Сначала купите эту рамку');
    const user = db.change('users', me, { frame });
    // The person's own devices load their profile again, and tellOthers passes the new look on.
    realtime.send([me.id], 'me:refresh', {});
    tellOthers(service, user);
  });

  events.on('face record', ({ record, user }) => {
    // The field is left out for people without a frame.
    if (user.frame) record.frame = user.frame;
  });
  officialPacks(service);
  keeping(service);
}

/** Purchases in the first data, and the frame that people wear. */
const BOUGHT: Record<string, [items: string[], frame?: string]> = {
  anya: [['frame_ice', 'polar']],
  marina: [['frame_galaxy', 'lavender_field'], 'frame_galaxy'],
  gleb: [['frame_fire'], 'frame_fire'],
};

function seedShop(seed: Seed): void {
  const { db } = seed.service;
  // Rows are written directly, not through sell, so the first data needs no payment for them. A
  // frame that is worn should also be among the person's items.
  for (const [name, [items, frame]] of Object.entries(BOUGHT)) {
    const user = db.change('users', seed.user(name), { frame });
    for (const item of items) db.add('shop_bought', { user_id: user.id, item });
  }
}

export default { needs: ['stickers', 'wallet', 'premium'], steps, start, seed: seedShop } satisfies Area;
