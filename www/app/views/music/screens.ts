import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

/** Somebody's music, or one's own. */
export const openMusic = notYet<[userId?: number]>('openMusic');

export const openArtist = notYet<[name: string]>('openArtist');

export const addToMusic = notYet<[message: Message]>('addToMusic');
