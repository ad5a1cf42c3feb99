import { bus } from './bus';
import { isListed } from './chatorder';
import { native } from './platform';
import { state } from './state';
import type { Chat } from './types';

/** The newest message that a chat's unread count already includes: its realtime copy may come after the record. */
const counted = new Map<number, number>();

/** Adds a message to the unread count, once. */
export function countUnread(chat: Chat, messageId: number): void {
  if (messageId <= (counted.get(chat.id) ?? 0)) return;
  counted.set(chat.id, messageId);
  chat.unread = (chat.unread ?? 0) + 1;
}

/** A record from the service brings its count, made up to its last message. */
export function noteUnread(chat: Partial<Chat>): void {
  if (chat.id && chat.unread !== undefined && chat.last_message !== undefined) counted.set(chat.id, chat.last_message?.id ?? 0);
}

/** Counts anew what the tab's button and the application's icon show. */
export function updateUnread(): void {
  let count = 0;
  for (const chat of state.chats.values()) if (chat.unread && !chat.muted && isListed(chat)) count += chat.unread;
  bus.emit('nav:badge', { tab: 'chats', count });
  native('setBadge', count);
}
