import type { Folder } from '#common/types';
import { opens } from '#kit/opens';

export const openPrivate = opens(async () => (await import('./private')).openPrivate);

/** Opens the editor of a folder, or of a new one. */
export const editFolder = opens(async () => (await import('./foldereditor')).editFolder);

/** Saves all folders. If the service refuses, the caller gets the error. */
export const saveFolders = async (folders: Folder[]): Promise<void> => (await import('./folders')).saveFolders(folders);
