import { quoted } from '#common/format';
import type { Service } from '../base/service';
import { privateChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { post } from '../messages/posting';
import type { MessageRow } from '../messages/tables';

/** Copies bought posts into the saved messages of buyers who can't see them in the chat any more. */

export interface PurchaseRow {
  message_id: number;
  user_id: number;
  /** A copy in the buyer's saved messages, for when they can't see the post any more. */
  copy_id?: number | null;
}

interface Copies {
  sold: Pick<MessageRow, 'id' | 'type' | 'text' | 'media' | 'price'>;
  /** The channel or the person who sold it. */
  seller: string;
  buyers: number[];
  /** The post stays where it is. Otherwise it is deleted by now, with its purchases. */
  stays: boolean;
}

declare module '../base/timers' {
  interface Due {
    'bought copied': Copies;
  }
}

/** A post may have thousands of buyers. Other requests are answered between so many copies. */
const AT_ONCE = 50;

/** Returns a function that copies posts for those of their buyers who have no copy yet. */
export function copying(service: Service) {
  const { db, realtime, timers } = service;

  timers.on('bought copied', ({ sold: { id, ...sold }, seller, buyers, stays }) => {
    for (const buyer of buyers) {
      const purchase = db.get('purchases', id, buyer);
      // A post that was deleted since has been copied for that, or its price was refunded.
      if (db.get('users', buyer)?.gone || (stays && (!purchase || purchase.copy_id))) continue;
      const { id: chat_id } = privateChat(service, buyer, buyer);
      const copy = post(service, { ...sold, chat_id, sender_id: buyer, forward_from: { name: seller } });
      if (purchase) db.change('purchases', purchase, { copy_id: copy.id });
    }
  });

  return (chat: ChatRow, posts: MessageRow[], buyersOf: (message: MessageRow) => PurchaseRow[], stays = false): void => {
    const told = new Set<number>();
    for (const message of posts) {
      const { id, sender_id, type, text, media, price } = message;
      const seller = chat.title || db.get('users', sender_id)?.name || '';
      const buyers = buyersOf(message).flatMap(({ user_id, copy_id }) => (copy_id ? [] : user_id));
      for (let at = 0; at < buyers.length; at += AT_ONCE)
        timers.set('bought copied', Date.now(), {
          sold: { id, type, text, media, price },
          seller,
          buyers: buyers.slice(at, at + AT_ONCE),
          stays,
        });
      for (const buyer of buyers.filter((one) => realtime.online(one) && !told.has(one))) {
        told.add(buyer);
        const text = `Купленное у ${chat.title ? quoted(seller) : seller} теперь в «Избранном»`;
        realtime.send([buyer], 'notify', { kind: 'broadcast', text, chat_id: privateChat(service, buyer, buyer).id });
      }
    }
  };
}
