import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

/** Somebody's music, or one's own. */
export const openMusic = notYet<[userId?: number]>('openMusic');

export const openArtist = notYet<[name: string]>('openArtist');

export const addToMusic = notYet<[message: Message]>('addToMusic');

/** Lets the user choose sound files and puts them into their own music. */
export const uploadTracks = notYet<[onDone?: () => void]>('uploadTracks');
