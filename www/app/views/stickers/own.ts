import { quoted } from '#common/format';
import type { PictureMedia, StickerPack } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { isMe } from '#core/state';
import { inTurn } from '#core/wishes';
import { showError } from '#kit/actions';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { makePack, stickerPacks } from '#media/stickerpacks';

/** Chooses the user's pack for a new sticker; null when they cancel. */
async function choosePack(): Promise<StickerPack | null> {
  const own = (await stickerPacks()).filter(({ owner_id: id }) => id && isMe({ id }));
  if (!own.length) return makePack('Мои стикеры');
  if (own.length === 1) return own[0];
  return actionSheet(
    own.map((pack) => ({ label: pack.title, icon: 'sticker', value: pack })),
    'В какой набор?',
  );
}

/** Adds a received picture or sticker to one of the user's packs. */
export async function addToStickers(url: string): Promise<void> {
  try {
    const pack = await choosePack();
    if (!pack) return;
    await inTurn(`pack ${pack.id}`, () => api.post(`/api/stickers/packs/${pack.id}/stickers`, { url }));
    toast(`Добавлено в ${quoted(pack.title)}`);
  } catch (error) {
    showError(error);
  } finally {
    // Also after an error: the pack itself may have just been created.
    bus.emit('stickers:changed');
  }
}

/** Saves a received GIF. */
export async function saveGif({ url, w, h }: PictureMedia): Promise<void> {
  try {
    await api.post('/api/gifs/save', { url, w, h });
    toast('GIF сохранён');
  } catch (error) {
    showError(error);
  }
}
