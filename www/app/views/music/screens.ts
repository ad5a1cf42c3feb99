import type { Message } from '#core/types';

/** Somebody's music, or one's own. */
export const openMusic = async (userId?: number): Promise<void> => (await import('./page')).openMusic(userId);

export const openArtist = async (name: string): Promise<void> => (await import('./artist')).openArtist(name);

/** Puts a track of a conversation into the user's own music. */
export const addToMusic = async (message: Message): Promise<void> => (await import('./library')).addToMusic(message);

/** Lets the user choose sound files and puts them into their own music. */
export const uploadTracks = async (onDone?: () => void): Promise<void> => (await import('./upload')).uploadTracks(onDone);
