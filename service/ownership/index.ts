/*
 * Passes groups, channels and servers to a new owner, either at once as a gift or through an offer
 * that the buyer accepts. An offer has no table of its own: its price, fee, status and end are the
 * media of a message in the talk between seller and buyer, and changeMedia moves it from pending
 * to its final status. Both ways end in handOver, which changes the ranks and tells the people
 * concerned. The chat's details are read afresh while an offer is open, and stay as stored once it
 * is closed.
 */
import { LEAST_OFFER, LENGTHS } from '#common/limits';
import type { ChatSaleMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { chatFor, countMembers } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { join, peerOf } from '../chats/members';
import { dismissKeepers, setRank } from '../chats/ranking';
import type { ChatRow, MemberRow } from '../chats/tables';
import { setting } from '../duty/settings';
import { numberNow } from '../messages/moving';
import { changeMedia, note, post } from '../messages/posting';
import type { MessageRow } from '../messages/tables';
import { isBlocked } from '../people/privacy';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { tellRights } from '../roles/chat';
import { kopecks, sameTerms } from '../wallet/books';
import { sell } from '../wallet/deals';
import { markOf, type Offer } from '../wallet/offers';
import { chatForGiving } from '../wallet/transfers';

/** Selling groups and channels. The offer is a message to the buyer, and ends with it. */

const HOUR = 3_600_000;
/**
 * Serves both for a closed offer and for a block between the two sides, so that the answer doesn't
 * give the block away.
 */
const OVER = 'Это предложение уже не действует';
/**
 * In hours, so 336. A longer term is cut to this and not refused.
 */
const LONGEST = 14 * 24;

interface Sale {
  message: MessageRow;
  media: ChatSaleMedia;
  buyer?: UserRow;
}

/**
 * The media doesn't name the buyer: it is whoever shares the talk with the sender. The buyer is
 * undefined when that user can't be found, so callers have to allow for it.
 */
function offerOf({ db }: Service, message: MessageRow): Sale {
  const talk = db.get('chats', message.chat_id) as ChatRow;
  return { message, media: message.media as ChatSaleMedia, buyer: db.get('users', peerOf(talk, message.sender_id as number)) };
}

/**
 * Nothing here rewrites the status when time runs out, so an expired offer still says pending. Ask
 * this function instead of comparing the status alone. An offer without an end counts as closed.
 */
const isOpen = ({ status, expires_at = 0 }: ChatSaleMedia): boolean => status === 'pending' && expires_at > Date.now();

/** The media of an offer. */
export function cardOf(service: Service, chat: ChatRow): ChatSaleMedia {
  const { id: chat_id, title, avatar, color, type, server } = chat;
  const messages = service.db.number`SELECT count(*) FROM messages WHERE chat_id = ${chat_id} AND type <> 'system'`;
  return { chat_id, title, avatar, color, kind: server ? 'server' : type, members: countMembers(service, chat), messages };
}

/**
 * Both the card that the buyer sees and the offer passed to sell are built here, so they cover the
 * same fields. A field added for one is then there for the other too.
 */
const saleOf = ({ price = 0, title, avatar, kind, members = 0, messages = 0 }: ChatSaleMedia): Offer => ({
  price,
  what: { title, avatar, kind },
  about: [members, messages],
});

/** An open offer shows the chat as it is now. */
function shownCard(service: Service, { id, media }: MessageRow): ChatSaleMedia {
  const card = media as ChatSaleMedia;
  const chat = isOpen(card) && service.db.get('chats', card.chat_id);
  // A closed offer, or one whose chat is gone, keeps its stored details and gets no mark.
  if (!chat) return { ...card, sale_id: id };
  // The fresh details win over the stored ones. Price, fee, status and end aren't part of cardOf,
  // so they stay as they were offered.
  const now = { ...card, ...cardOf(service, chat) };
  return { ...now, sale_id: id, mark: markOf(saleOf(now)) };
}

/**
 * Makes the buyer the owner, and dismisses everybody else who keeps order. When the chat is a gift, its former owner stays as an
 * administrator, and so do the others. The verification ends, since it was for the former owner.
 */
function handOver(service: Service, given: ChatRow, seller: MemberRow, buyer: UserRow, isSold: boolean): ChatRow {
  const { db, events, realtime } = service;
  let chat = db.change('chats', given, { verified: false });
  let place = db.get('members', chat.id, buyer.id);
  // Only a sale gets in here, because a gift is refused unless the new owner is already a member.
  if (!place) {
    // A ban ends when somebody becomes the owner.
    db.delete('bans', chat.id, buyer.id);
    place = join(service, chat.id, buyer.id, { role: 'owner' });
    events.tell('joined', { chat, member: place });
  }
  // From here on the row that comes back has to be used, since dismissing the keepers may change
  // the chat as well.
  if (isSold) chat = dismissKeepers(service, chat, place);
  else {
    setRank(service, chat, seller, { role: 'admin' });
    setRank(service, chat, place, { role: 'owner' });
  }
  logOnServer(service, chat.id, 'owner_change', { id: seller.user_id }, { target_id: buyer.id });
  tellRights(service, chat);
  note(service, chat.id, `${buyer.name} теперь владелец`);
  realtime.send([buyer.id], 'notify', { kind: 'owner', title: chat.title, text: 'Теперь вы владелец', chat_id: chat.id });
  return chat;
}

function start(service: Service): void {
  const { db, events, routes } = service;
  routes.renumber('/api/chat-sales/', (id) => numberNow(service, id));

  // Being let in by ownChat isn't enough: the role must be owner. A chat with `pair` set is
  // refused even to its owner.
  const ownedChat = (id: number, me: UserRow): ChatRow => {
    const { chat, member } = ownChat(service, id, me);
    return !chat.pair && member.role === 'owner' ? chat : refuse(403, 'Это может только владелец');
  };

  // Looking at the newest offer is enough, because making another one cancels the one before it.
  const openOffer = (chatId: number): Sale | undefined => {
    // The condition repeats the expression and the type of the index messages_by_offer. SQLite can
    // use that index only while the two agree.
    const message = db.one<MessageRow>`
      SELECT * FROM messages WHERE type = 'chat_sale' AND media ->> 'chat_id' = ${chatId} ORDER BY id DESC LIMIT 1`;
    return message && isOpen(message.media as ChatSaleMedia) ? offerOf(service, message) : undefined;
  };

  events.on('chat gone', ({ id }) => changeMedia(service, openOffer(id)?.message.id, { status: 'cancelled' }));

  routes.on('GET /api/chats/:id/ownership', ({ me, id }) => {
    const open = openOffer(ownedChat(id, me).id);
    const fee = setting(service, 'chat_fee');
    // An open offer whose buyer no longer exists is reported as none.
    if (!open?.buyer) return { fee, pending: null };
    const { price, expires_at } = open.media;
    return { fee, pending: { id: open.message.id, buyer: faceOf(service, open.buyer), price, expires_at } };
  });

  // One address with two meanings: a body that has `confirm` gives the chat away at once, any
  // other makes an offer. The first answers with the chat, the second with the id of the talk
  // where the offer was posted.
  routes.keyed('POST /api/chats/:id/ownership', ({ me, id, body }) => {
    const chat = ownedChat(id, me);
    const buyer = db.get('users', check.id(body.user_id, 'Покупатель')) ?? refuse(404, 'Пользователь не найден');
    if ('confirm' in body) {
      // The client shows several spaces as one.
      const shown = (title: string) => title.trim().replace(/\s+/g, ' ');
      if (shown(check.text(body.confirm, 'Название', 100)) !== shown(chat.title)) refuse(400, 'Название не совпадает');
      if (buyer.id === me.id || buyer.is_bot || !db.get('members', id, buyer.id)) refuse(400, 'Владельцем может стать другой участник');
      // Otherwise the card would go on showing an open offer from somebody who no longer owns the
      // chat, though accepting it would be refused.
      changeMedia(service, openOffer(id)?.message.id, { status: 'cancelled' });
      const given = handOver(service, chat, db.get('members', id, me.id) as MemberRow, buyer, false);
      return { chat: chatFor(service, given, me.id) };
    }
    // The price is kept in roubles, and kopecks gives hundredths: 900 becomes 90000 and then 900
    // again.
    const price = kopecks(body.price, 'Цена') / 100;
    if (price < LEAST_OFFER) refuse(400, `Цена — от ${LEAST_OFFER} ₽`);
    const hours = check.id(body.hours, 'Срок') || refuse(400, 'Выберите срок предложения');
    const text = check.text(body.comment, 'Комментарий', LENGTHS.offer);
    const fee = setting(service, 'chat_fee');
    // True only if the fee has risen above the one the client sent. With 5 sent and 7 now it is
    // true; with 3 now, or no number sent, it is false.
    sameTerms(typeof body.fee === 'number' && fee > body.fee);
    // The refusals above come before the earlier offer is cancelled, so a request with a wrong
    // price or term leaves that offer open.
    const talk = chatForGiving(service, me, buyer);
    // There is one open offer at a time.
    changeMedia(service, openOffer(id)?.message.id, { status: 'cancelled' });
    // Asking for 500 hours gives 336, which is 14 days from now.
    const expires_at = Date.now() + Math.min(hours, LONGEST) * HOUR;
    const media: ChatSaleMedia = { ...cardOf(service, chat), price, fee, status: 'pending', expires_at };
    post(service, { chat_id: talk.id, sender_id: me.id, type: 'chat_sale', text, media });
    return { chat_id: talk.id };
  });

  // A missing message, one of another type and somebody else's offer all get the same 404. Only
  // the two sides learn that an offer existed and is closed.
  const offerTo = (id: number, me: UserRow): Sale => {
    const message = db.get('messages', id);
    const offer = message?.type === 'chat_sale' ? offerOf(service, message) : undefined;
    if (!offer || (me.id !== offer.buyer?.id && me.id !== offer.message.sender_id)) refuse(404, 'Предложение не найдено');
    return isOpen(offer.media) ? offer : refuse(400, OVER);
  };

  routes.keyed('POST /api/chat-sales/:id/accept', ({ me, id, body }) => {
    const { message, media, buyer } = offerTo(id, me);
    if (buyer?.id !== me.id) refuse(403, 'Это ваше собственное предложение');
    const { sender_id: seller_id = 0 } = message;
    // Somebody who was blocked isn't told so.
    if (isBlocked(service, seller_id, me.id) || isBlocked(service, me.id, seller_id)) refuse(400, OVER);
    const chat = db.get('chats', media.chat_id);
    const seller = chat && db.get('members', chat.id, seller_id);
    // The seller may have given the chat away or left since making the offer, so ownership is
    // checked again now.
    if (!chat || seller?.role !== 'owner') refuse(400, 'Продавец больше не владеет этим чатом');
    const { title } = chat;
    const order = { buyer: me.id, seller: seller_id, kind: 'market_buy', thing: `chat ${chat.id}`, title } as const;
    // The fee is the one that the seller was told.
    const card = cardOf(service, chat);
    // Stored terms and fresh details are merged in the same order as in shownCard. Another order
    // would describe a different offer from the one the buyer saw.
    const shown = { offer: saleOf({ ...media, ...card }), mark: body.mark, card: message };
    // Payment comes before the handover, so that a sale which is refused leaves the chat with its
    // seller.
    sell(service, { ...order, ...shown, price: media.price ?? 0, fee: media.fee ?? setting(service, 'chat_fee') });
    const bought = handOver(service, chat, seller, me, true);
    const told = { kind: 'chat_sold', title, text: `${me.name} теперь владелец`, chat_id: chat.id };
    service.realtime.send([seller_id], 'notify', told);
    // Closed offers aren't refreshed, so the details are stored for good here. They were read
    // before the handover: a chat of 40 sold to an outsider keeps showing 40 members.
    changeMedia(service, id, { ...card, status: 'done' });
    return { chat: chatFor(service, bought, me.id) };
  });

  // Used by the buyer to decline and by the seller to withdraw the offer.
  routes.on('POST /api/chat-sales/:id/cancel', ({ me, id }) => {
    // offerTo refuses a closed offer, so a second cancellation gets an error and can't overwrite
    // the final status.
    const { buyer } = offerTo(id, me);
    changeMedia(service, id, { status: buyer?.id === me.id ? 'declined' : 'cancelled' });
  });
}

export default {
  needs: ['wallet', 'roles'],
  steps: [`CREATE INDEX messages_by_offer ON messages (media ->> 'chat_id') WHERE type = 'chat_sale'`],
  start,
  kinds: { chat_sale: { show: shownCard } },
  talks: [
    {
      file: 'flea',
      type: 'group',
      who: 'timur dina oksana pavel',
      chat: {
        title: 'Барахолка Северный берег',
        description: 'Отдаём, меняем, торгуемся по-доброму',
        is_public: true,
        username: 'north_flea',
      },
    },
  ],
  notes: {
    // The username of a chat and its price: "north_flea 900".
    sale: ({ service, now }, value) => {
      const [name, price] = value.split(' ');
      const chat = service.db.one<ChatRow>`SELECT * FROM chats WHERE username = ${name}` as ChatRow;
      // There is no fee in this media, so accepting such an offer takes the fee set at that
      // moment.
      const media = { ...cardOf(service, chat), price: Number(price), status: 'pending', expires_at: now + 71 * HOUR };
      return ['chat_sale', media];
    },
  },
} satisfies Area;
