import { openOverlay } from './overlays';
import { dropWanted, stillWanted } from './pages';

/** Lets a step back do again what it always does. */
let goOn = (): void => {};

/**
 * What a tap opens, loaded on first use. Its turn is taken before the module loads: whoever taps something else meanwhile, or
 * steps back, wants that, and nothing comes up over it. That step back takes back the tap alone: what is beneath stays open.
 */
export function opens<A extends unknown[], R>(load: () => Promise<(...args: A) => R>) {
  let loaded = false;
  return async (...args: A): Promise<Awaited<R> | undefined> => {
    const wanted = stillWanted();
    goOn();
    const mine = loaded
      ? () => {}
      : openOverlay(() => {
          dropWanted();
          mine();
        });
    goOn = mine;
    const open = await load().finally(mine);
    loaded = true;
    return wanted() ? await open(...args) : undefined;
  };
}
