/*
 * Runs pictures through the error handling that importing mediafallback puts on the document. The
 * first test fails a picture with an empty `alt` and then gives it a source that loads; the second
 * sends `resync` to have a failed one requested again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { $, h, html } from './html';
import './mediafallback';

afterEach(() => document.body.replaceChildren());

test.each([
  ['can nowhere be had', '/no-such-picture.png'],
  ['is none', `data:image/png,nothing`],
])('a picture that %s leaves its place empty until there is one', async (_, address) => {
  document.body.append(h(html`<img src="${address}" alt="" width="20" height="20">`));
  const picture = $<HTMLImageElement>('img')!;
  await vi.waitFor(() => expect(picture.style.visibility).toBe('hidden'));
  // This `load` fires the one-time listener that hide() added, which removes the inline
  // `visibility`.
  picture.src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
  await vi.waitFor(() => expect(picture.style.visibility).toBe(''));
});

test('a picture that failed is asked for again as soon as there is a connection', async () => {
  const picture = h(html`<img src="/no-such-picture.png" alt="">`) as HTMLImageElement;
  const onError = vi.fn();
  picture.addEventListener('error', onError);
  document.body.append(picture);
  // The document listens in the capture phase, before the picture itself, so once onError has run
  // the picture is already in the list that `resync` goes through.
  await vi.waitFor(() => expect(onError).toHaveBeenCalledTimes(1));
  bus.emit('resync');
  await vi.waitFor(() => expect(onError).toHaveBeenCalledTimes(2));
});
