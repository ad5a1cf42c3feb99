import { offlineError } from '../api';
import { after } from '../async';
import { bus } from '../bus';
import { socket } from './socket';

/** Resolves with the next connection. With `pause` (ms), also when the present one still stands after it. */
export const nextConnection = (signal?: AbortSignal, pause?: number): Promise<void> =>
  new Promise((resolve) => {
    const go = () => {
      stop();
      resolve();
    };
    const stop = bus.on('ws:open', go, { signal });
    if (pause) after(pause, () => socket.connected && go(), signal);
  });

/** Repeats a request with every new connection until it is answered. For parts of a screen that can wait. */
export async function untilAnswered<T>(ask: () => Promise<T>, signal?: AbortSignal): Promise<T> {
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (!offlineError(error) || signal?.aborted) throw error;
      await nextConnection(signal);
    }
  }
}

/** Repeats the loading of a module, which may also fail alone: so it is tried again after a pause (ms), too. */
export const untilLoaded = <T>(load: () => Promise<T>, pause = 5000): Promise<T> =>
  load().catch(() => nextConnection(undefined, pause).then(() => untilLoaded(load, pause * 2)));
