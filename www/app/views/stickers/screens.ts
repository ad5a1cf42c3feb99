import { notYet } from '#core/notyet';
import type { MessageMedia } from '#core/types';

export const saveGif = notYet<[media: MessageMedia]>('saveGif');

export const addToStickers = notYet<[url: string]>('addToStickers');
