import { notYet } from '#core/notyet';
import type { PictureMedia } from '#core/types';

export const openStickerPack = notYet<[id: number]>('openStickerPack');

export const saveGif = notYet<[media: PictureMedia]>('saveGif');

export const addToStickers = notYet<[url: string]>('addToStickers');
