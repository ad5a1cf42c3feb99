/*
 * Lets people sell posts with media. A price is checked while a post is being sent, and the fee is
 * recorded when it is posted. From then on, readers get a cover in place of the media until
 * `unlock` has sold it to them. When a buyer loses sight of a post, `keep` copies it to their
 * saved messages. When the staff removes one for breaking the rules, `giveBack` takes the files
 * away and returns the money.
 */
import { filesOf } from '#common/messages/content';
import type { LockedMedia, MediaOf, MessageType, PictureMedia } from '#common/types';
import { refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import type { Area, Service } from '../base/service';
import { sound } from '../base/sql';
import type { Step } from '../base/steps';
import { peerOf, privateChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { setting } from '../duty/settings';
import { seenMessage } from '../messages/access';
import { erase } from '../messages/deleting';
import { messageFor } from '../messages/records';
import { picture } from '../messages/seed';
import type { MessageRow } from '../messages/tables';
import { uploaded } from '../uploads/files';
import { feeOf, kopecks } from '../wallet/books';
import { lastDeal, refund, sell } from '../wallet/deals';
import { markOf, type Offer } from '../wallet/offers';
import { recall } from '../wallet/withdrawals';
import { copying, type PurchaseRow } from './copies';

/** Posts with media that have to be bought. */

declare module '../messages/tables' {
  interface MessageRow {
    /** In rubles. */
    price?: number;
  }
}

declare module '../base/service' {
  interface Happenings {
    /** The staff has deleted a post that this user had bought. `files` are its addresses. */
    'purchase undone': { user_id: number; files: string[] };
  }
}

declare module '../base/database' {
  interface Tables {
    /** Who has bought which post. */
    purchases: PurchaseRow;
    /** The service's share in percent, as it was when the post was published. */
    paid_terms: { message_id: number; fee: number };
  }
}

/**
 * Later steps alter and read the tables that earlier ones make, so their order matters. `substr(…,
 * 10)` cuts the nine characters of `/uploads/` off an address and leaves the id. The last step
 * turns old purchases into deals, with rubles as whole kopecks: 9.99 becomes 999.
 */
const steps: Step[] = [
  `ALTER TABLE messages ADD COLUMN price REAL;
   CREATE TABLE purchases (
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     user_id INTEGER NOT NULL,
     PRIMARY KEY (message_id, user_id)
   ) WITHOUT ROWID;`,
  'CREATE TABLE paid_terms (message_id INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE, fee REAL NOT NULL)',
  `ALTER TABLE purchases ADD COLUMN fee INTEGER NOT NULL DEFAULT 0;
   ALTER TABLE purchases ADD COLUMN copy_id INTEGER REFERENCES messages ON DELETE SET NULL;
   CREATE INDEX purchases_by_user ON purchases (user_id);
   CREATE INDEX purchases_by_copy ON purchases (copy_id);`,
  `UPDATE uploads SET sold = 1 WHERE id IN (
     SELECT substr(${sound('media').text} ->> 'url', 10) FROM messages WHERE price > 0
     UNION ALL SELECT substr(value ->> 'url', 10) FROM messages, json_each(${sound('media').text}, '$.items') WHERE price > 0)`,
  `INSERT INTO deals (buyer_id, seller_id, kind, thing, chat_id, title, paid, fee, tied, waits, at)
   SELECT user_id, sender_id, 'paid_content', 'message ' || message_id, iif(pair IS NULL, chat_id, NULL), nullif(title, ''), CAST(round(price * 100) AS INTEGER), fee, CAST(round(price * 100) AS INTEGER), FALSE, created_at
   FROM purchases JOIN messages ON messages.id = message_id JOIN chats ON chats.id = chat_id
   WHERE price > 0 AND sender_id IS NOT NULL;`,
];

const FOR_SALE: MessageType[] = ['image', 'video', 'album', 'file', 'audio'];
const DEAREST = 100_000;

/** The uploaded files of a message. */
function filesIn(message: Pick<MessageRow, 'media'>): string[] {
  // A single file has its address in `url`, an album has them in `items`. Missing addresses and
  // those that aren't uploads are dropped.
  const { url, items = [] } = filesOf(message);
  return [url, ...items.map((item) => item.url)].filter((one): one is string => typeof one === 'string' && one.startsWith('/uploads/'));
}

/** What everybody can know about paid media. */
function coverOf({ type, media }: MessageRow): LockedMedia & Pick<PictureMedia, 'w' | 'h'> {
  // Only the size, kind and number of files go out, and no address. `count` stays undefined for
  // anything but an album.
  const { w, h, items } = filesOf({ media });
  return { locked: true, kind: type, w, h, count: items?.length };
}
/**
 * Both the mark shown with a locked post and the check in `unlock` are built from this offer. It
 * includes the text and the cover, so the two uses have to stay the same.
 */
const offerOf = (message: MessageRow): Offer => ({ price: message.price ?? 0, what: { text: message.text, ...coverOf(message) } });

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  const keep = copying(service);

  // Authors open their own posts without a purchase. So do buyers with their copies, since a copy
  // is posted with the buyer as its sender.
  const mayOpen = ({ id, sender_id }: MessageRow, reader: number): boolean => sender_id === reader || !!db.get('purchases', id, reader);

  // Runs before the message is stored: a refusal here stops it, and the price it sets on the draft
  // is stored with it. Saved messages skip the first check, so a buyer can put a bought file there
  // but not into other chats.
  events.on('sending', ({ chat, member, draft, body }) => {
    // Forwarded messages are skipped: paid ones can't be forwarded.
    if (!chat.saved && !draft.forward_from) for (const url of filesIn(draft)) uploaded(service, url, member.user_id);
    if (!body.price) return;
    const files = filesIn(draft).map((url) => uploaded(service, url).file);
    if (files.some(({ virus }) => virus)) refuse(400, 'В файле найден вирус: покупатель его не получит');
    if (files.some(({ user_id }) => user_id !== member.user_id)) refuse(403, 'Продавать можно только свои файлы');
    // The other person matters only outside channels: a chat without one, or with a bot, can't
    // have paid posts.
    const peer = db.get('users', peerOf(chat, member.user_id));
    if (chat.type !== 'channel' && (!peer || peer.is_bot)) refuse(400, 'Платные публикации бывают в каналах и личных чатах');
    if (!FOR_SALE.includes(draft.type) || filesOf(draft).once) refuse(400, 'Продавать можно фото, видео и файлы');
    // Goes through whole kopecks, so the stored price has no more than two decimals.
    draft.price = kopecks(body.price, 'Цена', DEAREST) / 100;
  });

  // Fixes today's fee for this post. If it is 10 percent now and rises to 50 later, a sale for 100
  // still brings the author 90.
  events.on('posted', ({ message }) => {
    if (!message.price) return;
    db.put('paid_terms', { message_id: message.id, fee: setting(service, 'content_fee') });
    // `slice(9)` removes `/uploads/`. Only files that belong to the sender are marked as sold.
    for (const url of filesIn(message))
      db.run`UPDATE uploads SET sold = TRUE WHERE id = ${url.slice(9)} AND user_id = ${message.sender_id}`;
  });
  routes.on('GET /api/paid/terms', () => ({ fee: setting(service, 'content_fee') }));

  // Leaves out people whose account is gone. `IS NOT TRUE` also lets through those for whom `gone`
  // is null.
  const buyersOf = ({ id }: MessageRow): PurchaseRow[] =>
    db.all`SELECT purchases.* FROM purchases JOIN users ON users.id = user_id WHERE message_id = ${id} AND gone IS NOT TRUE`;

  /** Refunds a post that was deleted for breaking the rules, and takes its files from the buyer. */
  const giveBack = (message: MessageRow, { user_id }: PurchaseRow): void => {
    // The buyer's saved messages are searched by file address and not by `copy_id`, so copies that
    // the buyer made themselves are erased as well.
    const files = filesIn(message);
    const saved = privateChat(service, user_id, user_id);
    const copies = db.all<MessageRow>`
      SELECT * FROM messages WHERE chat_id = ${saved.id} AND EXISTS (SELECT 1 FROM json_each(${files}) WHERE instr(media, value))`;
    if (copies.length) erase(service, saved, copies);
    events.tell('purchase undone', { user_id, files });
    const deal = lastDeal(service, `message ${message.id}`, user_id);
    // Without a deal there is nothing to pay back, but the copies are already erased and the
    // others told. With one, `recall` is asked for what the seller got: 450 of 500 rubles at a fee
    // of 10 percent.
    if (!deal) return;
    // The refund may need money that the seller has already asked to withdraw.
    if (deal.seller_id) recall(service, deal.seller_id, deal.paid - deal.fee);
    refund(service, [deal], 'Публикацию удалили за нарушение правил');
  };

  // The purchases must still be there when this runs, because they are deleted together with their
  // message. Whoever deleted the post gets no copy, even if they had bought it.
  events.on('taken back', ({ chat, messages, by, unlawful }) => {
    const sold = messages.filter(({ price }) => price);
    if (!unlawful) return keep(chat, sold, (message) => buyersOf(message).filter(({ user_id }) => user_id !== by));
    for (const message of sold) for (const purchase of buyersOf(message)) giveBack(message, purchase);
  });
  // Every paid post of the chat is about to go, so members get copies too, unlike in
  // `keepOutside`.
  events.on('chat ends', ({ chat }) => {
    keep(chat, db.all`SELECT * FROM messages WHERE chat_id = ${chat.id} AND price > 0`, buyersOf);
  });
  /** Keeps the purchases of people who can't read the chat any more. In public channels, others than members buy, too. */
  const keepOutside = (chat: ChatRow, only?: number): void => {
    if (chat.pair || (chat.is_public && !chat.sub_price)) return;
    // The query picks posts that have a buyer without a copy. If `only` isn't given, `coalesce`
    // compares `user_id` with itself, and everybody's purchases count.
    const bought = db.all<MessageRow>`
      SELECT * FROM messages WHERE chat_id = ${chat.id} AND price > 0
        AND id IN (SELECT message_id FROM purchases WHERE copy_id IS NULL AND user_id = coalesce(${only}, user_id))`;
    // A post picked above may have other buyers who are still members, so each purchase is checked
    // again. Somebody who leaves must be out of `members` by the time 'left' is told, or they get
    // no copy.
    const isOutside = ({ user_id }: PurchaseRow) => (!only || user_id === only) && !db.get('members', chat.id, user_id);
    // The posts stay, and `true` says so: by the time a copy is due, a purchase that is gone or
    // already has a copy is skipped.
    keep(chat, bought, (message) => buyersOf(message).filter(isOutside), true);
  };
  events.on('left', ({ chat, member }) => keepOutside(chat, member.user_id));
  events.on('readers changed', (chat) => keepOutside(chat));

  // A paid post looks different to different readers, so its view is marked as personal even for
  // those who may open it.
  events.on('media view', (view) => {
    if (!view.message.price) return;
    view.personal = true;
    if (!mayOpen(view.message, view.reader))
      view.media = { ...coverOf(view.message), mark: markOf(offerOf(view.message)) } as MediaOf[MessageType];
  });

  // The order of the steps matters: the reader must be able to see the post, then it must have a
  // price, and somebody who may open it already is let through without paying again.
  const unlock = ({ me, id, body }: OwnCall & { id: number }): void => {
    const { message, chat } = seenMessage(service, id, me);
    const { price, sender_id = 0 } = message;
    if (!price) refuse(400, 'Это сообщение не продаётся');
    // Already bought on another device.
    if (mayOpen(message, me.id)) return;
    const fee = feeOf(service, 'content_fee', db.get('paid_terms', id)?.fee);
    // `thing` is the key under which `giveBack` finds the deal again, and the last step above
    // writes it in the same form, such as `message 12`.
    const order = { buyer: me.id, seller: sender_id, kind: 'paid_content', thing: `message ${message.id}` } as const;
    const card = { offer: offerOf(message), mark: body.mark, card: message };
    // The purchase is added only after this, so a sale that is refused opens nothing. For a
    // private chat neither the chat nor a title of its own is needed in the deal.
    sell(service, { ...order, ...card, chat_id: chat.pair ? undefined : chat.id, title: chat.title || undefined, price, fee });
    db.add('purchases', { message_id: message.id, user_id: me.id });
    // For the buyer's other devices.
    realtime.send([me.id], 'message_edit', messageFor(service, message, me.id));
  };
  // The answer is built by reading the message again after the purchase, so it has the real media
  // and not the cover.
  routes.keyed('POST /api/messages/:id/unlock', unlock, (_, { me, id }) => ({
    media: messageFor(service, seenMessage(service, id, me).message, me.id).media,
  }));
}

export default {
  needs: ['messages', 'wallet'],
  steps,
  start,
  notes: {
    // A note such as `50 a b` becomes an album with the pictures `a` and `b` for 50 rubles.
    paid: (seed, value) => {
      const [price, ...names] = value.split(' ');
      return ['album', { items: names.map((name) => ({ type: 'image', ...picture(seed, name) })) }, { price: Number(price) }];
    },
  },
} satisfies Area;
