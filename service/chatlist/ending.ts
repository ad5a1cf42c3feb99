import type { Service } from '../base/service';
import { tellChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import type { UserRow } from '../people/tables';

declare module '../base/service' {
  interface Happenings {
    /**
     * A group or channel is about to be deleted: areas return what was paid ahead. `by` is its owner, if the request can still be
     * refused.
     */
    'chat ends': { chat: ChatRow; by?: UserRow };
    /** A group or channel was deleted. */
    'chat gone': ChatRow;
  }
}

/** Takes a group or channel from everybody. */
export function endChat(service: Service, chat: ChatRow, by?: UserRow): void {
  const { db, events } = service;
  events.tell('chat ends', { chat, by });
  tellChat(service, chat.id, 'chat_removed', { chat_id: chat.id });
  db.delete('chats', chat.id);
  events.tell('chat gone', chat);
}
