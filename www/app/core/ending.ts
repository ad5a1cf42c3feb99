import { bus } from './bus';

/** Set while the page ends. Requests that begin now must outlive it. */
let ending = false;
export const isEnding = (): boolean => ending;

const last = new Set<() => void>();

/** Runs the function when the page ends, unless the returned one is called before. */
export function beforeEnd(run: () => void): () => void {
  last.add(run);
  return () => void last.delete(run);
}

function end(): void {
  ending = true;
  for (const run of last) run();
  // Here the page lives on: the browser has cached it, or the user is only signing out.
  setTimeout(() => {
    ending = false;
  });
}

addEventListener('pagehide', end, { capture: true });
bus.on('page:end', end);
