import { plural } from '#common/format';
import { debounce } from '#core/async';
import { h, html } from './html';
import { liveRegion } from './overlays';

/** Has a screen reader say what others see by themselves: how many were found, what came or went. */
export function say(text: string): void {
  const line = h(html`<p class="unseen">${text}</p>`);
  liveRegion().append(line);
  // By then it has been read out. Left there, it would be found again in the middle of the page.
  setTimeout(() => line.remove(), 3000);
}

/**
 * For messages that may come one after another: answers whether one is to be read out. Of those that follow closely, `tell` says how
 * many they were, once it is quiet again.
 */
export function firstOfMany(tell = say, signal?: AbortSignal): () => boolean {
  let [busy, more] = [false, 0];
  const quiet = debounce(1500, () => {
    if (more) tell(`Ещё ${plural(more, 'сообщение', 'сообщения', 'сообщений')}`);
    [busy, more] = [false, 0];
  });
  signal?.addEventListener('abort', quiet.cancel);
  return () => {
    const first = !busy;
    if (busy) more++;
    busy = true;
    quiet();
    return first;
  };
}
