import type { Message } from '#common/types';
import { opens } from '#kit/opens';

/** Somebody's music, or one's own. */
export const openMusic = opens(async () => (await import('./page')).openMusic);

export const openArtist = opens(async () => (await import('./artist')).openArtist);

/** Puts a track of a conversation into the user's own music. */
export const addToMusic = async (message: Message): Promise<void> => (await import('./library')).addToMusic(message);

/** Lets the user choose sound files and puts them into their own music. */
export const uploadTracks = async (onDone?: () => void): Promise<void> => (await import('./upload')).uploadTracks(onDone);
