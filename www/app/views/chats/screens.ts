import type { Folder } from '#core/types';

export const openPrivate = async (userId: number): Promise<void> => (await import('./private')).openPrivate(userId);

/** Edits a folder of chats, or makes a new one. */
export const editFolder = async (folder?: Folder): Promise<void> => (await import('./foldereditor')).editFolder(folder);

/** Keeps the whole list of folders; a refusal reaches the caller. */
export const saveFolders = async (folders: Folder[]): Promise<void> => (await import('./folders')).saveFolders(folders);
