import { comes, stillWanted } from './pages';

/** Loads a screen when it is first opened. If the user taps something else or goes back before it has loaded, it doesn't open. */
export function opens<A extends unknown[], R>(load: () => Promise<(...args: A) => R>) {
  return async (...args: A): Promise<Awaited<R> | undefined> => {
    const wanted = stillWanted();
    const come = comes();
    try {
      const open = await load();
      return wanted() ? await open(...args) : undefined;
    } finally {
      come();
    }
  };
}
