import { plural } from '#common/format';
import { debounce } from '#core/async';
import { h, html } from './html';
import { liveRegion } from './overlays';

/** Has screen readers say what others see, such as the number of results. */
export function announce(text: string): void {
  const line = h(html`<p class="unseen">${text}</p>`);
  liveRegion().append(line);
  // The text has been read by then. Left in the page, screen readers would come across it again.
  setTimeout(() => line.remove(), 3000);
}

/**
 * For messages that may come in quick succession. The returned function tells whether a message is to be read aloud. Once it is quiet
 * again, `report` tells how many weren't.
 */
export function firstOfMany(report = announce, signal?: AbortSignal): () => boolean {
  let [busy, more] = [false, 0];
  const quiet = debounce(1500, () => {
    if (more) report(`Ещё ${plural(more, 'сообщение', 'сообщения', 'сообщений')}`);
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
