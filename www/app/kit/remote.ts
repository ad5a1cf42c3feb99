import { latest } from '#core/async';
import { showError } from './actions';
import { fill, Html } from './html';
import { fault, skeletonList } from './states';

interface Options<A> {
  load(): Promise<A>;
  /** Returns the markup of an answer, or fills the element itself. */
  draw(answer: A): unknown;
  /** Shown until the first answer. */
  waits?: Html;
  signal?: AbortSignal;
}

export interface Remote {
  /** Loads again. The old content stays until the answer, unless `anew`. */
  reload(anew?: boolean): Promise<void>;
  /** Call this when the question has changed: the old content and late answers no longer fit. */
  forget(): void;
}

/** A part of a screen that loads from the service. Errors show in its place, with "Повторить". */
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
    // Another `remote` may contain this one.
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
