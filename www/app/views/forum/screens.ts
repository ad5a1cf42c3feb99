import { notYet } from '#core/notyet';
import type { Chat, Topic } from '#core/types';

export const openForum = notYet<[chat: Chat, options?: { jumpTo?: number }]>('openForum');

/** Makes a new topic when none is given. */
export const editTopic = notYet<[chat: Chat, topic?: Topic | null, icons?: string[]], Promise<Topic | null>>('editTopic');
