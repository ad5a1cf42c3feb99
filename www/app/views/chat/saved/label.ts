/*
 * Joins a folder's emoji and name, with 📁 for an empty emoji.
 */
import type { SavedFolder } from '#common/types';

export const folderLabel = ({ emoji, name }: SavedFolder): string => `${emoji || '📁'} ${name}`;
