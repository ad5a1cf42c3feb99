import type { SavedFolder } from '#core/types';

export const folderLabel = ({ emoji, name }: SavedFolder): string => `${emoji || '📁'} ${name}`;
