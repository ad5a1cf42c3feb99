import { bus } from '#core/bus';

/** What would be lost with the page, such as uploads. */
const lost = new Set<unknown>();

const askToStay = (event: Event): void => event.preventDefault();

function guard(): void {
  if (lost.size) addEventListener('beforeunload', askToStay);
  else removeEventListener('beforeunload', askToStay);
}

/** Notes whether something would be lost if the page closed at this moment. Then the browser asks first. */
export function wouldLose(what: unknown, now: boolean): void {
  if (now) lost.add(what);
  else lost.delete(what);
  guard();
}

// Nothing may hold up signing out.
bus.on('page:end', () => {
  lost.clear();
  guard();
});
