import type { Chat } from '#common/types';
import type { ChatRow } from '../chats/tables';
import { markOf, type Offer } from '../wallet/offers';

export const subOffer = ({ sub_price, title }: ChatRow): Offer => ({ price: sub_price ?? 0, what: { title } });

/** The price in the record of a paid channel, with the mark of the offer. */
export const subOffered = (chat: ChatRow): Pick<Chat, 'sub_price' | 'sub_mark'> =>
  chat.sub_price ? { sub_price: chat.sub_price, sub_mark: markOf(subOffer(chat)) } : {};
