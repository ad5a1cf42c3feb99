import type { PictureMedia } from '#common/types';
import { opens } from '#kit/opens';

const load = () => import('./all');

export const openStickerPack = opens(async () => (await load()).openStickerPack);

export const addToStickers = async (url: string): Promise<void> => (await load()).addToStickers(url);

export const saveGif = async (media: PictureMedia): Promise<void> => (await load()).saveGif(media);

/** Lets the user choose an emoji; null when they cancel. Not used by any screen yet. */
export const pickEmoji = async (title?: string): Promise<string | null> => (await import('./pick')).pickEmoji(title);
