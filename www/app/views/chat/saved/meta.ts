import { tags } from '#core/answers';
import { all, number, record, text } from '#core/records';
import type { SavedFolder, SavedMeta } from '#core/types';

const folder = record<SavedFolder>({ id: number, name: text, emoji: text, count: number }, ['id'], { name: '', emoji: '📁', count: 0 });

/** The answer to whatever asks for the folders of the saved messages or changes them. */
export const savedMeta = record<SavedMeta>({ folders: all(folder), tags }, ['folders'], { tags: [] });
