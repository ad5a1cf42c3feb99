import { plural } from '#common/format';
import { debounce } from '#core/async';
import { announce } from './announce';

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
