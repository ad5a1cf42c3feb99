import { offlineError } from './api';
import { bus } from './bus';

const nextConnection = (signal?: AbortSignal): Promise<void> =>
  new Promise((go) => {
    const stop = bus.on(
      'ws:open',
      () => {
        stop();
        go();
      },
      { signal },
    );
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
