import { notYet } from '#core/notyet';
import type { Message } from '#core/types';

export const repost = notYet<[message: Message]>('repost');

/** Writes a post. */
export const openComposer = notYet<[onDone?: () => void]>('openComposer');
