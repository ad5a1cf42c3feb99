/*
 * Loads a sticker pack by its id and decides where it is shown. Official packs and packs with a
 * price go to their own screens, and the others open in a sheet with their stickers. Calls share
 * `begin`, so one that has been overtaken by a newer call ends without showing anything.
 */
import type { StickerPack } from '#common/types';
import { countText, packGrid } from '#components/packs';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { inTurn } from '#core/wishes';
import { busy, showError } from '#kit/actions';
import { h, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { openMarketPack, openStorePack } from '#screens';

const begin = latest();

/** Shows a sticker pack, with a button to add it. */
export async function openStickerPack(id: number): Promise<void> {
  const current = begin();
  let pack: StickerPack;
  try {
    pack = await api.get(`/api/stickers/packs/${id}`, { as: answers.stickerPack });
  } catch (error) {
    return showError(error);
  }
  if (!current()) return;
  // This check comes first, so an official pack that also has a price opens in the store.
  if (pack.official) return openStorePack(id);
  if (pack.price) return openMarketPack(id);
  const { title, stickers, installed } = pack;
  const foot = h(html`<button class="btn primary wide">Добавить ${countText(stickers.length)}</button>`);
  const { close } = sheet({
    title,
    body: packGrid(stickers),
    foot: installed ? undefined : foot,
  });
  foot.onclick = () =>
    void busy(foot, async () => {
      // If this throws, the lines below are skipped: no event goes out and the sheet stays open.
      await inTurn(`pack ${id}`, () => api.post(`/api/stickers/packs/${id}/install`));
      bus.emit('stickers:changed');
      close();
      toast('Набор добавлен');
    });
}
