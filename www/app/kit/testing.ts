import { until } from '#core/standin';
import { $, $$ } from './html';

/** What client tests see and press, as a person does. */

/** Waits for something that will be there. */
export const shown = <T>(find: () => T | null | undefined | false): Promise<T> =>
  until(() => {
    const found = find();
    if (!found) throw new Error('not there yet');
    return found;
  });

const wordsOf = ({ ariaLabel, textContent }: HTMLElement): string => (ariaLabel ?? textContent ?? '').trim();

/** Presses the button with these words, or else one that begins with them. Of several, the topmost. */
export async function press(label: string): Promise<void> {
  const inUse = () => $$('button').filter((button) => button.checkVisibility() && !button.closest('[inert]'));
  const button = await shown(
    () => inUse().findLast((one) => wordsOf(one) === label) ?? inUse().findLast((one) => wordsOf(one).startsWith(label)),
  );
  button.click();
}

/** Answers the browser's question for files, as soon as it is asked. */
export async function choose(...files: File[]): Promise<void> {
  const input = await shown(() => $<HTMLInputElement>('input[type="file"]'));
  const chosen = new DataTransfer();
  for (const file of files) chosen.items.add(file);
  input.files = chosen.files;
  input.dispatchEvent(new Event('change'));
}

export const toasted = (text: string): Promise<HTMLElement> =>
  shown(() => $$('.toast').findLast(({ textContent }) => textContent === text));
