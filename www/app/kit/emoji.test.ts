/*
 * Checks how an emoji becomes a file name and markup, and how its picture loads, unloads or gives
 * way to the glyph. The last two tests put markup into the page and wait, since observers and
 * image events answer later.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { animEmoji, ecode, emojiUrl } from './emoji';
import { $, h, html } from './html';
import './mediafallback';

afterEach(() => document.body.replaceChildren());

test.each([
  ['👍', '1f44d'],
  ['❤️', '2764_fe0f'],
  ['❤️‍🔥', '2764_fe0f_200d_1f525'],
  ['🇷🇺', '1f1f7_1f1fa'],
])('the picture of %s is %s', (emoji, code) => expect(ecode(emoji)).toBe(code));

// The first character left after the signs are removed is the thumb. Without that step it would be
// the quotation mark.
test('signs of markup reach neither the glyph nor the address', () => {
  const box = h(animEmoji('"<👍>&', 20, 'estatus'));
  expect(box.textContent).toBe('👍');
  expect($('img', box)!.dataset.ae).toBe(emojiUrl('👍'));
});

/** A picture that loads without the service. */
const drawn = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
/**
 * The same structure as `animEmoji` builds, but with an address of the test's choice.
 */
const box = (address: string) => h(html`<span class="ae"><b>👍</b><img alt="" data-ae="${address}"></span>`);

test('a picture takes the place of its glyph while it is near, and leaves with the eye', async () => {
  const near = box(drawn);
  const far = box(drawn);
  far.style.cssText = 'position:absolute;top:5000px';
  document.body.append(h(html`<p></p>`));
  $('p')!.append(near, far);
  await vi.waitFor(() => expect(near.className).toBe('ae ok'));
  // At 5000px it lies beyond the observer's margin of 150px, so `data-ae` isn't copied to `src`.
  expect($('img', far)!.hasAttribute('src')).toBe(false);
  near.style.cssText = 'position:absolute;top:5000px';
  await vi.waitFor(() => expect($('img', near)!.hasAttribute('src')).toBe(false));
  expect(near.className).toBe('ae');
});

test('an emoji without a picture keeps its glyph and is asked for once', async () => {
  const address = new URL('/no-such-emoji.png', location.href).href;
  const lone = box(address);
  const fetched = vi.spyOn(window, 'fetch');
  document.body.append(lone);
  // The `error` listener removes the image, and the glyph beside it remains.
  await vi.waitFor(() => expect($('img', lone)).toBeNull());
  expect(lone.textContent).toBe('👍');
  expect(fetched).not.toHaveBeenCalled();
  fetched.mockRestore();
});
