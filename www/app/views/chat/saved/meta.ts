import type { SavedFolder, SavedMeta } from '#common/types';
import { tags } from '#core/answers-more';
import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { all, number, record, text } from '#core/records';
import { inTurn } from '#core/wishes';

const folder = record<SavedFolder>({ id: number, name: text, emoji: text, count: number }, ['id'], { name: '', emoji: '📁', count: 0 });

/** All requests about the folders of saved messages have this answer. */
export const savedMeta = record<SavedMeta>({ folders: all(folder), tags }, ['folders'], { tags: [] });

const resend = resender();

/** Creates a folder, which is the last one of the answer. */
export const makeFolder = (name: string, emoji: string): Promise<SavedMeta> =>
  inTurn('saved folders', () => resend(name, (key) => api.post('/api/saved/folders', { name, emoji, key }, { as: savedMeta })));
