import { debounce } from '../async';
import { bus } from '../bus';
import { cget, cgetAll, csetAll } from '../device/cache';
import { onHide } from '../platform';
import { checkAll, checkChat } from '../records';
import { state } from '../state';
import { updateUnread } from './unread';

/** Marks that a chat list is kept. Earlier versions kept the chats themselves under this key. */
const LIST = 'chats';
/** Each chat has a key of its own, so that a new message rewrites one record however many chats there are. */
const CHAT = 'chat_';

const changed = new Set<number>();

const saveChanged = debounce(1500, () => {
  void csetAll([...changed].map((id) => [CHAT + id, state.chats.get(id) ?? null]));
  changed.clear();
});
onHide(saveChanged.now);

export function saveChat(id: number): void {
  changed.add(id);
  saveChanged();
}

export function saveChats(): void {
  forgetChanged();
  void csetAll([[LIST, []], ...[...state.chats].map(([id, chat]): [string, unknown] => [CHAT + id, chat])], CHAT);
}

export function forgetChanged(): void {
  changed.clear();
  saveChanged.cancel();
}

/** Shows the chats of the last visit until the service answers. */
export async function loadCachedChats(): Promise<boolean> {
  const [list, later] = await Promise.all([cget(LIST), cgetAll<unknown>(CHAT)]);
  if (!list || state.chatsLoaded) return false;
  state.chats = new Map(checkAll(checkChat, list).map((chat) => [chat.id, chat]));
  for (const [id, record] of later) {
    const chat = checkChat(record);
    if (chat) state.chats.set(chat.id, chat);
    else state.chats.delete(Number(id));
  }
  state.chatsLoaded = true;
  updateUnread();
  bus.emit('chats');
  return true;
}

/** Shows the chats of the last visit without a connection: nobody counts as online then. */
export function goOffline(): void {
  state.offline = true;
  for (const { peer } of state.chats.values()) if (peer) peer.online = false;
  bus.emit('chats');
}
