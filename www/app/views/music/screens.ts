import type { Message } from '#common/types';
import { opens } from '#kit/opens';

/** Opens somebody's music, or the user's own. */
export const openMusic = opens(async () => (await import('./page')).openMusic);

export const openArtist = opens(async () => (await import('./artist')).openArtist);

/** Copies a track from a message into the user's music. */
export const addToMusic = async (message: Message): Promise<void> => (await import('./library')).addToMusic(message);

/** Lets the user choose sound files and adds them to their music. */
export const uploadTracks = async (onDone?: () => void): Promise<void> => (await import('./upload')).uploadTracks(onDone);
