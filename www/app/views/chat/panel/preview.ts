import type { Sticker } from '#common/types';
import { after } from '#core/async';
import { h, html } from '#kit/html';
import { appRoot, reveal } from '#kit/overlays';
import { stickerEl } from '#media/sticker';

/** Shows a sticker large, until the finger that holds it leaves. */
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
  // The press that opened it may end with some event of its own.
  after(
    50,
    () => {
      for (const end of ['pointerup', 'touchend', 'keydown']) addEventListener(end, close, { capture: true, signal });
    },
    signal,
  );
}
