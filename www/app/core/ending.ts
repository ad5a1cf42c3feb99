import { bus } from './bus';

/** The page ends at this moment. What begins now has no second chance, and requests outlive it. */
let ending = false;
export const isEnding = (): boolean => ending;

const last = new Set<() => void>();

/** Has something go out with the page, should that end before the returned function is called. */
export function beforeEnd(run: () => void): () => void {
  last.add(run);
  return () => void last.delete(run);
}

function end(): void {
  ending = true;
  for (const run of last) run();
  // A page that gets here has been kept by the browser, or is only signing out.
  setTimeout(() => {
    ending = false;
  });
}

addEventListener('pagehide', end, { capture: true });
bus.on('page:end', end);
