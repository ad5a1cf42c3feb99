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
  signal?: AbortSignal;
}

export interface Remote {
  /** Asks again. What is shown stays until the answer, unless `anew`. */
  reload(anew?: boolean): Promise<void>;
  /** The question is another one now: neither what is shown nor what the service still answers to earlier ones fits it. */
  forget(): void;
}

/** A part of a screen that shows what the service answers, with the fault and "Повторить" when nothing came. */
export function remote<A>(box: HTMLElement, { load, draw, waits = skeletonList(), signal }: Options<A>): Remote {
  const begin = latest();
  let shown = false;
  let fits = false;

  const reload = async (anew = false) => {
    const current = begin();
    shown &&= !anew;
    if (!shown) fill(box, waits);
    try {
      const answer = await load();
      if (!current() || signal?.aborted) return;
      shown = fits = true;
      const drawing = draw(answer);
      if (drawing instanceof Html) fill(box, drawing);
    } catch (error) {
      if (!current() || signal?.aborted) return;
      if (shown && fits) return showError(error);
      shown = false;
      fill(box, fault(error));
    }
  };

  box.addEventListener('click', (event) => {
    if (!(event.target as Element).closest('[data-act="again"]')) return;
    // Another part may lie around this one.
    event.stopPropagation();
    void reload(true);
  });
  void reload();
  return {
    reload,
    forget() {
      begin();
      fits = false;
    },
  };
}
