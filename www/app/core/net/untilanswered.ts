import { offlineError } from '../api';
import { after } from '../async';
import { bus } from '../bus';
import { socket } from './socket';

/** Resolves with the next connection. With a pause (ms), one that still stands after it will do. */
export const nextConnection = (signal?: AbortSignal, pause?: number): Promise<void> =>
  new Promise((resolve) => {
    const go = () => {
      stop();
      resolve();
    };
    const stop = bus.on('ws:open', go, { signal });
    if (pause) after(pause, () => socket.connected && go(), signal);
  });

/** For what a screen can do without for a while: without a connection it is asked for again with the next one. */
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

/** The same for a part of the application, which may also break off alone: then the next try (ms) is not far. */
export const untilLoaded = <T>(load: () => Promise<T>, pause = 5000): Promise<T> =>
  load().catch(() => nextConnection(undefined, pause).then(() => untilLoaded(load, pause * 2)));
