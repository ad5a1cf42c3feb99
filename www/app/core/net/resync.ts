import { offlineError } from '../api';
import { debounce } from '../async';
import { bus } from '../bus';
import { loadChats } from '../chats/chats';
import { state } from '../state';
import { socket } from './socket';

/** How long the start waits for the connection when it can show the chats of the last visit. */
const SOON = 1000;

let starting = false;

/** Loads the chats at the start, over the connection if possible: what changes between an answer and the connection is never told. */
export async function firstChats(): Promise<void> {
  if (state.chatsLoaded && !socket.connected) {
    starting = true;
    await new Promise<void>((go) => {
      setTimeout(go, SOON);
      const stop = bus.on('ws:open', () => {
        stop();
        go();
      });
    });
    starting = false;
  }
  await loadChats().catch((error) => {
    orLater(error);
    throw error;
  });
}

/** Loads what may have changed while there was no connection. */
function catchUp(): void {
  // Without any list, the next try must follow whatever the error was.
  if (state.me && !starting) loadChats().catch((error) => (state.chatsLoaded ? orLater(error) : catchUpSoon()));
  bus.emit('resync');
}

const catchUpSoon = debounce(3000, () => {
  if (socket.connected) catchUp();
});

/**
 * Tries again later if a request failed without a connection. The realtime channel may stand all the while, so `ws:open` may not come.
 */
export function orLater(error: unknown): void {
  if (offlineError(error)) catchUpSoon();
}

bus.on('ws:open', catchUp);
