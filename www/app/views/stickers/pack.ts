import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { plural } from '#core/format';
import type { StickerPack } from '#core/types';
import { busy, showError } from '#kit/actions';
import { each, h, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { stickerEl } from '#media/sticker';
import { isReady, openStorePack } from '#screens';
import './pack.css';

const begin = latest();

/** Shows all stickers of a pack, and adds it to the user's own. */
export async function openStickerPack(id: number): Promise<void> {
  const current = begin();
  let pack: StickerPack;
  try {
    pack = await api.get<StickerPack>(`/api/stickers/packs/${id}`);
  } catch (error) {
    return showError(error);
  }
  if (!current()) return;
  if (pack.official && isReady(openStorePack)) return openStorePack(id);
  const { title, stickers, installed } = pack;
  const count = plural(stickers.length, 'стикер', 'стикера', 'стикеров');
  const foot = h(html`<button class="btn primary wide">Добавить ${count}</button>`);
  const { close } = sheet({
    title,
    body: html`<div class="pack-grid">${each(stickers, (sticker) => stickerEl(sticker, { size: '100%' }))}</div>`,
    foot: installed ? undefined : foot,
  });
  foot.onclick = () =>
    void busy(foot, async () => {
      await api.post(`/api/stickers/packs/${id}/install`);
      bus.emit('stickers:changed');
      close();
      toast('Набор добавлен');
    });
}
