import { latest } from '#core/async';
import { showError } from './actions';
import { fill, Html } from './html';
import { fault, skeletonList } from './states';

interface Options<A> {
  load(): Promise<A>;
  /** Draws the answer: its markup takes the place of what is there, unless the function has filled the element itself. */
  draw(answer: A): unknown;
  /** What stands there until the first answer. */
  waits?: Html;
  /** Whether what is shown is worth more than the fault, when the next answer doesn't come. Always, when not given. */
  keeps?(): boolean;
  signal?: AbortSignal;
}

export interface Remote {
  /** Asks again. What is shown stays until the answer, unless `anew`. */
  reload(anew?: boolean): Promise<void>;
  /** What the service still answers to earlier questions isn't wanted any more. */
  forget(): void;
}

/** A part of a screen that shows what the service answers, with the fault and "Повторить" when nothing came. */
export function remote<A>(box: HTMLElement, { load, draw, waits = skeletonList(), keeps = () => true, signal }: Options<A>): Remote {
  const begin = latest();
  let shown = false;

  const reload = async (anew = false) => {
    const current = begin();
    shown &&= !anew;
    if (!shown) fill(box, waits);
    try {
      const answer = await load();
      if (!current() || signal?.aborted) return;
      shown = true;
      const drawing = draw(answer);
      if (drawing instanceof Html) fill(box, drawing);
    } catch (error) {
      if (!current() || signal?.aborted) return;
      shown &&= keeps();
      if (shown) showError(error);
      else fill(box, fault(error));
    }
  };

  box.addEventListener('click', (event) => {
    if (!(event.target as Element).closest('[data-act="again"]')) return;
    // Another part may lie around this one.
    event.stopPropagation();
    void reload(true);
  });
  void reload();
  return { reload, forget: begin };
}
