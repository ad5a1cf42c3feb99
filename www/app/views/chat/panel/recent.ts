/*
 * Keeps the list of recently sent stickers under one key of `ls`: newest first, one entry for each
 * address, 30 at the most. The sticker tab adds an entry at each send, and takes it out again if
 * the file turns out to be gone.
 */
import type { Sticker, StickerMedia } from '#common/types';
import { mediaUrl } from '#core/address';
import { ls } from '#core/ls';

const MOST = 30;

export const recentStickers = (): StickerMedia[] => ls.get<StickerMedia[] | null>('recent_stickers') ?? [];

/** The media of a message that sends this sticker. */
export const mediaOf = ({ url, kind, preview, emoji, pack_id }: Partial<Sticker>, pack = pack_id): StickerMedia =>
  Object.fromEntries(Object.entries({ url, kind, preview, emoji, pack_id: pack }).filter(([, value]) => value));

export function rememberSticker(media: StickerMedia): void {
  // Filtering before the insert moves a repeated sticker to the front instead of doubling it. With
  // 30 others stored, a new one pushes out the last.
  ls.set('recent_stickers', [media, ...recentStickers().filter(({ url }) => url !== media.url)].slice(0, MOST));
}

/** Whether the sticker's file was deleted with its pack. */
export const isGone = ({ url }: StickerMedia): Promise<boolean> =>
  fetch(mediaUrl(url), { method: 'HEAD' }).then(
    ({ status }) => status === 404,
    () => false,
  );

export const forgetSticker = (media: StickerMedia): void =>
  ls.set(
    'recent_stickers',
    recentStickers().filter(({ url }) => url !== media.url),
  );
