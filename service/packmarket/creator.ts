/*
 * Lets people make packs of stickers or emoji, fill them and offer them in the market. A request
 * for one pack goes through ownPack, and one for a picture through ownItem, which leads there too,
 * so strangers are turned away before anything changes. Whether a pack has been sold decides how
 * things are removed: without sales the rows are deleted, with sales they are only marked, because
 * buyers still use them.
 */
import { LENGTHS } from '#common/limits';
import type { CreatorPack, CreatorPacks, OpenCreatorPack } from '#common/records/packmarket';
import type { CustomEmoji } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, OwnCall } from '../base/routes';
import type { Service } from '../base/service';
import { setting } from '../duty/settings';
import type { UserRow } from '../people/tables';
import { premiumUntil } from '../premium/term';
import { addSticker, makePack, ownPack } from '../stickers/making';
import { stickerFor } from '../stickers/packs';
import { type PackRow, type StickerRow, stickersOf } from '../stickers/tables';
import { uploaded } from '../uploads/files';
import { feeOf, kopecks } from '../wallet/books';
import { TYPES } from './market';

const KB = 1024;
/**
 * The limit and the words of its refusal stand together, so that they are changed together. A file
 * of exactly the limit, 524288 bytes for an emoji, still passes.
 */
const LARGEST: Record<PackRow['type'], [bytes: number, words: string]> = {
  emoji: [512 * KB, 'Эмодзи: не больше 512 КБ'],
  stickers: [2048 * KB, 'Стикер: не больше 2 МБ'],
};

/** The emoji that stands for a picture in texts. */
const hint = (value: unknown): string => check.emoji(value, 'Подсказка', LENGTHS.emoji);

const itemFor = (sticker: StickerRow): CustomEmoji => ({ id: sticker.id, ...stickerFor(sticker) });

/** Requests to make packs and offer them in the market. */
export function creator(service: Service): void {
  const { db, routes } = service;
  const fee = () => setting(service, 'pack_fee');

  // Earnings are stored in hundredths, unlike the price: 12550 is shown as 125.5. An empty pack
  // has no cover.
  const packFor = (pack: PackRow, stickers: StickerRow[]): CreatorPack => {
    const { id, type, title, price, listed, banned, sales, earned } = pack;
    return {
      id,
      type,
      title,
      price,
      sales,
      listed: !!listed,
      banned: !!banned,
      earned: earned / 100,
      count: stickers.length,
      cover: stickers[0] && stickerFor(stickers[0]),
    };
  };
  // A listed pack shows the fee stored when it was offered. Any other shows today's fee, which is
  // the one it would get if offered now.
  const openFor = (pack: PackRow): OpenCreatorPack => {
    const stickers = stickersOf(service, pack.id);
    return {
      ...packFor(pack, stickers),
      description: pack.description,
      fee: pack.listed ? feeOf(service, 'pack_fee', pack.fee) : fee(),
      items: stickers.map(itemFor),
    };
  };

  routes.on('GET /api/creator/packs', ({ me }): CreatorPacks => {
    const own = db.all<PackRow>`SELECT * FROM packs WHERE owner_id = ${me.id} ORDER BY id DESC`;
    // Added up before dividing, so that the sum is made of whole numbers and gathers no rounding
    // errors.
    return {
      total_earned: own.reduce((sum, { earned }) => sum + earned, 0) / 100,
      fee: fee(),
      premium: !!premiumUntil(service, me.id),
      packs: own.map((pack) => packFor(pack, stickersOf(service, pack.id))),
    };
  });

  // The first function makes the pack and returns just its id, and the second builds the answer
  // from that. A repeated request can so be answered with the pack as it is now, without making
  // another.
  routes.keyed(
    'POST /api/creator/packs',
    ({ me, body }) => {
      const type = check.oneOf(body.type, TYPES, 'Набор');
      if (type === 'emoji' && !premiumUntil(service, me.id)) refuse(403, 'Свои эмодзи доступны с Vantiro Premium');
      return makePack(service, me, type, body.title).id;
    },
    (id, { me }) => openFor(ownPack(service, id, me)),
  );

  routes.on('GET /api/creator/packs/:id', ({ me, id }) => openFor(ownPack(service, id, me)));

  /** Puts a pack into the market, if all its pictures are the author's own. */
  const offer = (pack: PackRow): Partial<PackRow> => {
    if (pack.banned) refuse(403, 'Набор снят с продажи модератором');
    const stickers = stickersOf(service, pack.id);
    if (!stickers.length) refuse(400, 'Сначала добавьте в набор хотя бы одну картинку');
    // Adding a picture here checks its owner too, but this looks at the whole pack, however its
    // pictures got there.
    if (stickers.some(({ url }) => uploaded(service, url).file.user_id !== pack.owner_id))
      refuse(403, 'В наборе есть чужие картинки. Уберите их, чтобы его продавать');
    // The fee is fixed at this moment. Offering the pack again takes the fee of that day and a new
    // date.
    return { listed: true, listed_at: Date.now(), fee: fee() };
  };
  // These names are the only fields that a request can change; others in the body are ignored. A
  // price of 0 makes the pack free and skips the check that other prices go through.
  const CHANGES: Record<string, (value: unknown, pack: PackRow) => Partial<PackRow>> = {
    title: (value) => ({ title: check.text(value, 'Название', LENGTHS.pack, 1) }),
    description: (value) => ({ description: check.text(value, 'Описание', LENGTHS.packAbout) }),
    price: (value) => ({ price: value === 0 ? 0 : kopecks(value, 'Цена', 100_000) / 100 }),
    listed: (value, pack) => (check.flag(value, 'Продажа') ? offer(pack) : { listed: false }),
  };
  // A name missing from the body gives false, which Object.assign passes over. All values are
  // checked before anything is stored, so one bad field leaves the whole pack unchanged.
  const changesOf = (body: Body, pack: PackRow): Partial<PackRow> =>
    Object.assign({}, ...Object.keys(CHANGES).map((name) => name in body && CHANGES[name](body[name], pack)));

  routes.on('PATCH /api/creator/packs/:id', ({ me, id, body }) => {
    const pack = ownPack(service, id, me);
    return openFor(db.change('packs', pack, changesOf(body, pack)));
  });

  routes.on('DELETE /api/creator/packs/:id', ({ me, id }) => {
    const pack = ownPack(service, id, me);
    // A sold pack only leaves the market: its buyers keep it.
    if (pack.sales) db.change('packs', pack, { listed: false });
    else db.delete('packs', id);
  });

  const addItem = ({ me, id, body }: OwnCall & { id: number }): number => {
    const pack = ownPack(service, id, me);
    const { file } = uploaded(service, body.url);
    const [most, words] = LARGEST[pack.type];
    if (file.size > most) refuse(413, words);
    if (file.user_id !== me.id) refuse(403, 'Добавлять можно только свои картинки');
    return addSticker(service, pack, body.url, hint(body.emoji)).id;
  };
  // The picture may have been deleted before a repeated request asks for it, hence the refusal.
  routes.keyed('POST /api/creator/packs/:id/items', addItem, (made) =>
    itemFor(db.get('stickers', made) ?? refuse(404, 'Этой картинки больше нет')),
  );

  // A picture with `out_at` is gone for its author, though the row stays for buyers. ownPack is
  // called only for its refusal.
  const ownItem = (id: number, me: UserRow): StickerRow => {
    const item = db.get('stickers', id);
    if (!item || item.out_at) refuse(404, 'Этой картинки больше нет');
    ownPack(service, item.pack_id, me);
    return item;
  };
  routes.on('PATCH /api/creator/items/:id', ({ me, id, body }) =>
    itemFor(db.change('stickers', ownItem(id, me), { emoji: hint(body.emoji) })),
  );
  routes.on('DELETE /api/creator/items/:id', ({ me, id }) => {
    const item = ownItem(id, me);
    const pack = ownPack(service, item.pack_id, me);
    // Buyers of the pack keep the picture.
    if (pack.sales) db.change('stickers', item, { out_at: Date.now() });
    else db.delete('stickers', id);
    // An empty pack leaves the market.
    if (!stickersOf(service, pack.id).length) db.change('packs', pack, { listed: false });
  });
}
