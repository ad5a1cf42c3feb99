import type { SavedFolder } from '#core/types';

/** The most characters of a folder's name. */
export const LONGEST_NAME = 40;

export const folderLabel = ({ emoji, name }: SavedFolder): string => `${emoji || '📁'} ${name}`;
