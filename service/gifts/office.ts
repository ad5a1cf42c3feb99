/*
 * Lets administrators edit the catalogue, set the percentage paid for returned gifts and grant
 * gifts without a sale. An edit is validated by `kindOf`, compared with the stored row and with
 * what the editor had seen, and only then written. Other areas are asked through an event before a
 * gift is deleted or becomes limited. Changes end with `gifts_changed` to everybody connected, so
 * that open shops can follow.
 */
import { LARGEST_FILE, LENGTHS } from '#common/limits';
import type { AdminGift, GiftOffice } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { privateChat } from '../chats/members';
import { logForStaff } from '../duty/log';
import { changeSettings, setting } from '../duty/settings';
import { post } from '../messages/posting';
import { userByName } from '../people/names';
import { supportOf } from '../support/account';
import { mimeOf, uploaded } from '../uploads/files';
import { kopecks } from '../wallet/books';
import { issued } from './catalog';
import { grantGift, mediaOf } from './shelf';
import type { KindRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** Asks whether a gift is promised to somebody, as a prize in a giveaway. Areas set `promised`. */
    'gift promised': { key: string; promised: boolean };
  }
}

const MOST_COPIES = 1_000_000;
/**
 * One request adds a row for each copy, so this bounds the work of a single grant.
 */
const MOST_AT_ONCE = 100;

/** The fields that the editor changes. A save from an older version is refused, or it would undo the changes of others. */
const edited = ({ name, emoji, price, lim, tier, bg, media }: Partial<AdminGift>): string =>
  JSON.stringify([name, emoji, price, lim, tier, bg, media]);

/** Requests of administrators to edit the catalogue and to give gifts. */
export function office(service: Service): void {
  const { db, events, realtime, routes } = service;
  const known = (key: string): KindRow => db.get('gift_kinds', key) ?? refuse(404, 'Такого подарка нет');
  const changed = () => realtime.send(realtime.connected(), 'gifts_changed', {});

  // The editor uses 0 for "no limit" and `active` where the row has `retired`. `edited` leaves out
  // `issued` and `active`, so a sale or a hidden gift doesn't count as a clash of edits.
  const recordOf = ({ size, retired, place: _, ...kind }: KindRow): AdminGift => ({
    ...kind,
    lim: size ?? 0,
    issued: issued(service, kind.key),
    active: !retired,
  });

  routes.on('GET /api/admin/gifts', (): GiftOffice => {
    const kinds = db.all<KindRow>`SELECT * FROM gift_kinds ORDER BY place`;
    return { sell_pct: setting(service, 'gift_sell_pct'), list: kinds.map(recordOf) };
  });

  /** Refuses changes to a gift that is a prize in a giveaway: it must neither go nor run out. */
  const notPromised = (key: string) => {
    // Listeners answer by changing this object. It is read right after `tell`, so they must set
    // `promised` synchronously.
    const asked = { key, promised: false };
    events.tell('gift promised', asked);
    if (asked.promised) refuse(409, 'Этот подарок сейчас разыгрывают. Дождитесь конца розыгрыша или скройте подарок из магазина');
  };

  /** The picture or video of a gift. It may stay as it is. */
  const filmOf = (url: unknown, before?: KindRow): Pick<KindRow, 'media' | 'media_type'> => {
    // Without an address both fields are cleared together, so no type is left behind without a
    // picture.
    if (!url) return { media: undefined, media_type: undefined };
    // An unchanged address skips the lookup among uploads. Pictures of the first catalogue, such
    // as /gifts/rose.svg, were never uploaded.
    if (url === before?.media) return { media: before?.media, media_type: before?.media_type };
    const { file, url: media } = uploaded(service, url);
    // Some devices send no MIME type, so the file's name has to do.
    const mime = /^(?:image|video)\//.test(file.mime) ? file.mime : mimeOf(file.name);
    // The first part of the MIME type becomes the media type: "video/mp4" gives "video". An
    // unknown type fails the match and is refused.
    const [, media_type] = /^(image|video)\//.exec(mime ?? '') ?? refuse(400, 'Нужна картинка или анимация');
    if (file.size > LARGEST_FILE.face) refuse(413, 'Файл больше 15 МБ');
    return { media, media_type: media_type as KindRow['media_type'] };
  };
  const colours = (value: unknown): [string, string] => {
    // With fewer than two entries the missing one is undefined and fails `isColour`. Short forms
    // such as #fff are refused as well.
    const [light, bright] = check.list(value, 'Цвет фона', 2);
    const isColour = (one: unknown): one is string => typeof one === 'string' && /^#[0-9a-f]{6}$/i.test(one);
    return isColour(light) && isColour(bright) ? [light, bright] : refuse(400, 'Цвет фона: нужны два цвета');
  };
  const kindOf = (body: Body, before?: KindRow): Omit<KindRow, 'key' | 'place'> => {
    // Zero or a missing limit means an unlimited gift.
    const size = check.id(body.limit ?? 0, 'Тираж');
    if (size > MOST_COPIES) refuse(400, `Тираж: не больше ${MOST_COPIES.toLocaleString('ru-RU')}`);
    const given = before ? issued(service, before.key) : 0;
    // With 41 copies given, a limit of 40 is refused, while 41 is accepted and closes the edition.
    if (size && size < given) refuse(400, `Тираж: уже выдано ${given}`);
    // An unlimited gift can't run out, but a limited one can, which would leave a promised prize
    // without a copy.
    if (size && before && !before.size) notPromised(before.key);
    return {
      name: check.text(body.name, 'Название', LENGTHS.gift, 1),
      emoji: check.text(body.emoji, 'Эмодзи', LENGTHS.emoji, 1),
      price: kopecks(body.price, 'Цена') / 100,
      size: size || undefined,
      tier: check.oneOf(body.tier, ['common', 'rare', 'epic', 'legendary'], 'Редкость'),
      bg: colours(body.bg),
      ...filmOf(body.media, before),
    };
  };

  routes.on('POST /api/admin/gifts', ({ body }) => {
    // A request without a key creates a gift; one with a key edits that gift, and an unknown key
    // is refused.
    const before = body.key === undefined ? undefined : known(check.text(body.key, 'Подарок', 40));
    const kind = kindOf(body, before);
    // For a new gift, a namesake in the shop takes the place of the edited row. It is either the
    // same request sent twice or a name already in use. Retired gifts don't block their names.
    const found = before ?? db.one<KindRow>`SELECT * FROM gift_kinds WHERE name = ${kind.name} AND retired IS NOT TRUE`;
    // Sent again after a lost answer: the gift exists already.
    if (found && Object.entries(kind).every(([name, value]) => JSON.stringify(value) === JSON.stringify(found[name as keyof KindRow])))
      return;
    if (found && !before) refuse(409, 'Подарок с таким названием уже есть в магазине');
    // This comes after the test for an identical gift, so repeating a save that already succeeded
    // ends quietly, although its `seen` is outdated by then.
    if (before && body.seen && edited(check.fields(body.seen, 'Подарок')) !== edited(recordOf(before)))
      refuse(409, 'Подарок тем временем изменил кто-то другой. Откройте его ещё раз');
    // A new gift gets a place below the smallest one. The first catalogue starts at 0, so the next
    // gifts get -1, then -2.
    if (before) db.change('gift_kinds', before, kind);
    // New gifts stand first.
    else db.add('gift_kinds', { ...kind, key: secret(9), place: db.number`SELECT min(place) FROM gift_kinds` - 1 });
    changed();
  });

  routes.on('POST /api/admin/gifts/:key/active', ({ key, body }) => {
    // No question about giveaways is needed here: a retired gift is still found by its key and can
    // be granted as a prize.
    db.change('gift_kinds', known(key), { retired: !check.flag(body.active, 'Продажа') });
    changed();
  });

  // A gift that somebody has is only taken from the shop.
  routes.on('DELETE /api/admin/gifts/:key', ({ key }) => {
    const kind = known(key);
    // Shelves find a gift's name and picture through this row. Without it, the copies people own
    // would disappear from their lists.
    if (issued(service, key)) db.change('gift_kinds', kind, { retired: true });
    else {
      notPromised(key);
      db.delete('gift_kinds', key);
    }
    changed();
  });

  routes.on('POST /api/admin/gifts/settings', ({ me, body }) => {
    changeSettings(service, me, 'prices', { gift_sell_pct: body.sell_pct });
    changed();
  });

  routes.keyed('POST /api/admin/gifts/grant', ({ me, body }) => {
    const user = userByName(db, check.text(body.username, 'Логин', 64, 1));
    if (!user || user.gone || user.is_bot) refuse(404, 'Пользователь не найден');
    // Retired gifts can be granted too, since `known` doesn't look at `retired`.
    const kind = known(check.text(body.gift, 'Подарок', 40, 1));
    // Zero counts as one copy.
    const count = check.id(body.count, 'Количество') || 1;
    if (count > MOST_AT_ONCE) refuse(400, `Количество: от 1 до ${MOST_AT_ONCE}`);
    const message = check.text(body.message, 'Подпись', LENGTHS.caption) || undefined;
    const sender_id = supportOf(service).id;
    // Each copy goes through `grantGift` and so gets its own number in a limited edition. The
    // message shows the first copy; three copies with a caption start with "3 шт. · ".
    for (let copy = 0; copy < count; copy++) {
      const given = grantGift(service, user.id, kind.key, 'admin', { message });
      // One message for all copies.
      if (!copy)
        post(service, {
          chat_id: privateChat(service, sender_id, user.id).id,
          sender_id,
          type: 'gift',
          text: [count > 1 && `${count} шт.`, message].filter(Boolean).join(' · '),
          media: mediaOf(service, given),
        });
    }
    logForStaff(db, 'gift', { by: me, target_id: user.id, details: [`${kind.name}${count > 1 ? ` × ${count}` : ''}`, message] });
    changed();
  });
}
