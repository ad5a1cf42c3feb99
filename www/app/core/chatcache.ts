import { debounce } from './async';
import { bus } from './bus';
import { cget, cset } from './cache';
import { onHide } from './platform';
import { state } from './state';
import type { Chat } from './types';
import { updateUnread } from './unread';

export const saveChats = (): void => void cset('chats', [...state.chats.values()]);

export const saveChatsSoon = debounce(1500, saveChats);
onHide(saveChatsSoon.now);

/** Shows the chats of the last visit until the service answers. */
export async function loadCachedChats(): Promise<boolean> {
  const list = await cget<Chat[]>('chats');
  if (!list || state.chatsLoaded) return false;
  state.chats = new Map(list.map((chat) => [chat.id, chat]));
  state.chatsLoaded = true;
  updateUnread();
  bus.emit('chats');
  return true;
}

/** Only the saved chats are there, and nobody knows who is online now. */
export function goOffline(): void {
  state.offline = true;
  for (const { peer } of state.chats.values()) if (peer) peer.online = false;
  bus.emit('chats');
}
