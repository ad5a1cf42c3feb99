import type { Sticker } from '#common/types';
import { after } from '#core/async';
import { h, html } from '#kit/html';
import { appRoot, reveal } from '#kit/overlays';
import { stickerEl } from '#media/sticker';

/** Shows a sticker large while the finger holds it. */
export function previewSticker(sticker: Partial<Sticker>): void {
  const layer = h(html`<div class="sticker-peek">${stickerEl(sticker, { size: 'min(70 * var(--vw), 300px)' })}</div>`);
  const life = new AbortController();
  const close = () => {
    life.abort();
    layer.classList.remove('show');
    after(200, () => layer.remove());
  };
  appRoot().append(layer);
  reveal([layer], life.signal);
  const { signal } = life;
  layer.addEventListener('click', close, { signal });
  // Events of the opening press are still on their way: they would close the preview at once.
  after(
    50,
    () => {
      for (const end of ['pointerup', 'touchend', 'keydown']) addEventListener(end, close, { capture: true, signal });
    },
    signal,
  );
}
