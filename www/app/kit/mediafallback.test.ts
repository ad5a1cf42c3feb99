import { afterEach, expect, test, vi } from 'vitest';
import { $, h, html } from './html';
import './mediafallback';

afterEach(() => document.body.replaceChildren());

test('a picture that can nowhere be had leaves its place empty until there is one', async () => {
  document.body.append(h(html`<img src="/no-such-picture.png" alt="" width="20" height="20">`));
  const picture = $<HTMLImageElement>('img')!;
  await vi.waitFor(() => expect(picture.style.visibility).toBe('hidden'));
  picture.src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
  await vi.waitFor(() => expect(picture.style.visibility).toBe(''));
});
