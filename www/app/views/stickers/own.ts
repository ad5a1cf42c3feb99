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

/** The pack of the user's own that something new goes into; null when they can't decide. */
async function choosePack(): Promise<StickerPack | null> {
  const own = (await stickerPacks()).filter(({ owner_id: id }) => id && isMe({ id }));
  if (!own.length) return makePack('Мои стикеры');
  if (own.length === 1) return own[0];
  return actionSheet(
    own.map((pack) => ({ label: pack.title, icon: 'sticker', value: pack })),
    'В какой набор?',
  );
}

/** Adds a picture or a sticker that somebody sent to a pack of the user's own. */
export async function addToStickers(url: string): Promise<void> {
  try {
    const pack = await choosePack();
    if (!pack) return;
    await inTurn(`pack ${pack.id}`, () => api.post(`/api/stickers/packs/${pack.id}/stickers`, { url }));
    toast(`Добавлено в ${quoted(pack.title)}`);
  } catch (error) {
    showError(error);
  } finally {
    // Also after a picture that was refused: its pack may be a new one.
    bus.emit('stickers:changed');
  }
}

/** Keeps a GIF that somebody sent among the user's own. */
export async function saveGif({ url, w, h }: PictureMedia): Promise<void> {
  try {
    await api.post('/api/gifs/save', { url, w, h });
    toast('GIF сохранён');
  } catch (error) {
    showError(error);
  }
}
