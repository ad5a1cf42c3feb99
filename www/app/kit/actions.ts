import { ApiError } from '#core/api';
import { awaiting, follow, giveFocus } from './focus';
import { appRoot, sparePress } from './overlays';
import { toast } from './toast';

/** What a tap does. It may take its time: `onActs` says what went wrong. */
export type Act = (element: HTMLElement, event: Event) => unknown;

const heard = new WeakSet<Event>();
const unheard = new WeakSet<Event>();

/** Tells whoever develops the application of a `data-act` that no listener around it knows: nothing would happen, without a word. */
function tellUnheard(event: Event, element: HTMLElement): void {
  if (unheard.has(event)) return;
  unheard.add(event);
  setTimeout(() => heard.has(event) || console.warn(`Nobody hears data-act="${element.dataset.act}"`, element));
}

/**
 * The one click listener of a list or page: reads `data-act` from the nearest element and calls the function of that name.
 * Rows are markup without handlers, so rebuilding one costs nothing.
 */
export function onActs(root: HTMLElement, acts: Record<string, Act>, options?: AddEventListenerOptions): void {
  root.addEventListener(
    'click',
    (event) => {
      const element = (event.target as Element).closest<HTMLElement>('[data-act]');
      const act = element && root.contains(element) ? acts[element.dataset.act as string] : undefined;
      if (element && act) heard.add(event);
      else if (import.meta.env.DEV && element) tellUnheard(event, element);
      if (!element || !act) return;
      new Promise((done) => done(act(element, event))).catch(showError);
      // The pressed row is gone, and the next one lies under the finger: a second tap isn't meant for it.
      if (!element.isConnected) sparePress(appRoot());
    },
    options,
  );
}

/** Errors of which the user knows already. */
export const told = new WeakSet<Error>();

/** Shows what went wrong in the service's words. A cancelled request is nobody's error. */
export function showError(error: unknown): void {
  if (error instanceof Error && told.has(error)) return;
  if (error instanceof DOMException && error.name === 'AbortError') return;
  if (error instanceof ApiError && error.canceled) return;
  if (!(error instanceof ApiError)) console.error(error);
  // Errors of the program itself, whose words are for developers.
  const isFault = [TypeError, RangeError, ReferenceError, SyntaxError].some((kind) => error instanceof kind);
  toast(isFault ? 'Что-то пошло не так. Попробуйте ещё раз' : error instanceof Error ? error.message : String(error));
}

/** Keeps a button busy until the work is done, so that a double tap never acts twice. Errors go to a toast unless the caller catches them. */
export async function busy<T>(button: HTMLElement | null, work: () => Promise<T>): Promise<T | undefined> {
  if (button?.classList.contains('busy')) return undefined;
  const focused = document.activeElement === button;
  const life = new AbortController();
  const place = follow(button, life.signal);
  button?.classList.add('busy');
  button?.setAttribute('aria-busy', 'true');
  if (focused && button) awaiting.add(button);
  if (button instanceof HTMLButtonElement) button.disabled = true;
  try {
    return await work();
  } catch (error) {
    showError(error);
    return undefined;
  } finally {
    if (button) awaiting.delete(button);
    button?.classList.remove('busy');
    button?.removeAttribute('aria-busy');
    if (button instanceof HTMLButtonElement) button.disabled = false;
    // The next row, or the button with another meaning, may lie under the finger now: a second tap isn't meant for it.
    if (button) sparePress(appRoot());
    // A disabled button loses the focus, and a question asked meanwhile could only give it to what is around the button.
    if (focused && document.activeElement?.contains(place())) giveFocus(place());
    life.abort();
  }
}
