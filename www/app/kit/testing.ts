import { userEvent } from 'vitest/browser';
import { service, until } from '#core/standin';
import { $, $$ } from './html';
// Judges real presses, as in the application.
import './meant';

/** Helpers for client tests, which see and press the page as a person does. */

/** An empty application without animations. Forgets requests of earlier tests. */
export function freshApp(inside = ''): void {
  document.body.innerHTML = `<div id="app">${inside}</div>`;
  document.documentElement.classList.add('no-anim');
  Object.assign(service, { open: [], log: [], always: () => undefined });
}

/** Waits until `find` returns something. */
export const shown = <T>(find: () => T | null | undefined | false): Promise<T> =>
  until(() => {
    const found = find();
    if (!found) throw new Error('not there yet');
    return found;
  });

const wordsOf = ({ ariaLabel, textContent }: HTMLElement): string => (ariaLabel ?? textContent ?? '').trim();

/** Presses the topmost button with this text, or else one that begins with it. */
export async function press(label: string): Promise<void> {
  const inUse = () => $$('button').filter((button) => button.checkVisibility() && !button.closest('[inert]'));
  const button = await shown(
    () => inUse().findLast((one) => wordsOf(one) === label) ?? inUse().findLast((one) => wordsOf(one).startsWith(label)),
  );
  button.click();
}

/** A real tap, of which the application judges whether it is meant. */
export const tap = (element: HTMLElement): Promise<void> => userEvent.click(element, { force: true });

/** Waits until what came a moment ago takes presses. */
export const awake = (): Promise<unknown> => shown(() => !$('[data-rests]'));

/** Writes into a field, in the place of what is there. Of several with a name, the topmost. */
export function write(field: HTMLInputElement | HTMLTextAreaElement | string, text: string): void {
  const found = typeof field === 'string' ? $$<HTMLInputElement>(`[name="${field}"]`).at(-1)! : field;
  found.value = text;
  found.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/** Chooses files as soon as the page opens a file picker. */
export async function choose(...files: File[]): Promise<void> {
  const input = await shown(() => $<HTMLInputElement>('input[type="file"]'));
  const chosen = new DataTransfer();
  for (const file of files) chosen.items.add(file);
  input.files = chosen.files;
  input.dispatchEvent(new Event('change'));
}

export const toasted = (text: string): Promise<HTMLElement> =>
  shown(() => $$('.toast').findLast(({ textContent }) => textContent === text));
