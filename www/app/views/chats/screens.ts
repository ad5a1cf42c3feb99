import type { Folder } from '#common/types';
import { opens } from '#kit/opens';

export const openPrivate = opens(async () => (await import('./private')).openPrivate);

/** Edits a folder of chats, or makes a new one. */
export const editFolder = opens(async () => (await import('./foldereditor')).editFolder);

/** Keeps the whole list of folders; a refusal reaches the caller. */
export const saveFolders = async (folders: Folder[]): Promise<void> => (await import('./folders')).saveFolders(folders);
