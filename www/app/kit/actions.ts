import { ApiError } from '#core/api';
import { awaiting, follow, giveFocus } from './focus';
import { toast } from './toast';

/** Runs for a tap. If it fails, even later, `onActs` shows the error. */
export type Act = (element: HTMLElement, event: Event) => unknown;

const handled = new WeakSet<Event>();
const warned = new WeakSet<Event>();

/** While developing, warns of a `data-act` that no `onActs` around it handles. Otherwise such a tap would silently do nothing. */
function warnUnhandled(event: Event, element: HTMLElement): void {
  if (warned.has(event)) return;
  warned.add(event);
  setTimeout(() => handled.has(event) || console.warn(`Nothing handles data-act="${element.dataset.act}"`, element));
}

/**
 * The only click listener of a list or page: calls the function named by the nearest `data-act`. Rows have no handlers of their own, so
 * rebuilding them costs nothing.
 */
export function onActs(root: HTMLElement, acts: Record<string, Act>, options?: AddEventListenerOptions): void {
  root.addEventListener(
    'click',
    (event) => {
      const element = (event.target as Element).closest<HTMLElement>('[data-act]');
      const act = element && root.contains(element) ? acts[element.dataset.act as string] : undefined;
      if (element && act) handled.add(event);
      else if (import.meta.env.DEV && element) warnUnhandled(event, element);
      if (!element || !act) return;
      new Promise((done) => done(act(element, event))).catch(showError);
    },
    options,
  );
}

/** Errors that the user learns in another way. `showError` skips them. */
export const reportedErrors = new WeakSet<Error>();

/** Shows an error as a toast, in the service's words. Cancelled requests show nothing. */
export function showError(error: unknown): void {
  if (error instanceof Error && reportedErrors.has(error)) return;
  if (error instanceof DOMException && error.name === 'AbortError') return;
  if (error instanceof ApiError && error.canceled) return;
  if (!(error instanceof ApiError)) console.error(error);
  // Errors in the program itself have texts for developers.
  const isFault = [TypeError, RangeError, ReferenceError, SyntaxError].some((kind) => error instanceof kind);
  toast(isFault ? 'Что-то пошло не так. Попробуйте ещё раз' : error instanceof Error ? error.message : String(error));
}

/**
 * Disables a button until the work is done, so that a double tap doesn't act twice. Errors show as a toast, unless the caller catches them.
 */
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
    // A disabled button loses the focus, and a dialog opened meanwhile could only give it back to the element around the button.
    if (focused && document.activeElement?.contains(place())) giveFocus(place());
    life.abort();
  }
}
