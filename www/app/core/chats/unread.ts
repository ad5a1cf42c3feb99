import type { Chat } from '#common/types';
import { bus } from '../bus';
import { native } from '../platform';
import { state } from '../state';
import { isListed } from './order';

/** The newest message that a chat's unread count includes. The same message may come again as a frame, after the record. */
const counted = new Map<number, number>();

/** Adds a message to the unread count, once. */
export function countUnread(chat: Chat, messageId: number): void {
  if (messageId <= (counted.get(chat.id) ?? 0)) return;
  counted.set(chat.id, messageId);
  chat.unread = (chat.unread ?? 0) + 1;
}

/** The unread count of a record includes its last message. */
export function noteCounted(chat: Partial<Chat> & { id: number }): void {
  if (chat.unread !== undefined && chat.last_message !== undefined) counted.set(chat.id, chat.last_message?.id ?? 0);
}

const shares = new Map<number, number>();
let total = 0;

function addShare(id: number): void {
  const chat = state.chats.get(id);
  const share = chat?.unread && !chat.muted && isListed(chat) ? chat.unread : 0;
  total += share - (shares.get(id) ?? 0);
  if (share) shares.set(id, share);
  else shares.delete(id);
}

/** Updates the unread total on the tab and on the application's icon, after a change of one chat or of the whole list. */
export function updateUnread(id?: number): void {
  const before = total;
  if (id !== undefined) {
    addShare(id);
    if (total === before) return;
  } else {
    shares.clear();
    total = 0;
    for (const chat of state.chats.keys()) addShare(chat);
  }
  bus.emit('nav:badge', { tab: 'chats', count: total });
  native('setBadge', total);
}
