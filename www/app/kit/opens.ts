import { comes, stillWanted } from './pages';

/**
 * What a tap opens, loaded on first use. Its turn is taken before the module loads: whoever taps something else meanwhile, or
 * steps back, wants that, and nothing comes up over it.
 */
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
