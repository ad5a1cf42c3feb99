import { bus } from '#core/bus';

/** Files, uploads and the like that would be lost with the page. */
const lost = new Set<unknown>();

const askToStay = (event: Event): void => event.preventDefault();

function guard(): void {
  if (lost.size) addEventListener('beforeunload', askToStay);
  else removeEventListener('beforeunload', askToStay);
}

/** Notes whether the page would take something with it, should it go away now: then the browser asks first. */
export function wouldLose(what: unknown, now: boolean): void {
  if (now) lost.add(what);
  else lost.delete(what);
  guard();
}

// Who signs out takes nothing along, and nothing may hold that up.
bus.on('page:end', () => {
  lost.clear();
  guard();
});
