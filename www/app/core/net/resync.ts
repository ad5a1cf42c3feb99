import { offlineError } from '../api';
import { debounce } from '../async';
import { bus } from '../bus';
import { loadChats } from '../chats/chats';
import { state } from '../state';
import { socket } from './socket';

/** How long a start that has a list to show waits for the connection. */
const SOON = 1000;

let starting = false;

/**
 * Asks for the chats at a start. What changes between an answer and the connection nobody tells, so the list counts that is
 * asked for over the connection. While the one of the last visit is on screen, no other is needed.
 */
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

/** Loads what a time without connection may have changed. */
function catchUp(): void {
  // Without any list, there is nothing to go on with.
  if (state.me && !starting) loadChats().catch((error) => (state.chatsLoaded ? orLater(error) : catchUpSoon()));
  bus.emit('resync');
}

const catchUpSoon = debounce(3000, () => {
  if (socket.connected) catchUp();
});

/**
 * Asks again a little later for what a broken request didn't bring. The channel may stand all the while, and no new connection
 * would do it.
 */
export function orLater(error: unknown): void {
  if (offlineError(error)) catchUpSoon();
}

bus.on('ws:open', catchUp);
