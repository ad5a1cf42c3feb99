import { offlineError } from './api';
import { debounce } from './async';
import { bus } from './bus';
import { loadChats } from './chats';
import { socket } from './socket';
import { state } from './state';

/** Loads what a time without connection may have changed. */
function catchUp(): void {
  // Without any list, there is nothing to go on with.
  if (state.me) loadChats().catch((error) => (state.chatsLoaded ? orLater(error) : catchUpSoon()));
  bus.emit('resync');
}

const catchUpSoon = debounce(3000, () => {
  if (socket.connected) catchUp();
});

/** What got lost on its way is asked for again: a channel that stands opens no second time to start that. */
export function orLater(error: unknown): void {
  if (offlineError(error)) catchUpSoon();
}

bus.on('ws:open', catchUp);
