import { notYet } from '#core/notyet';
import type { Message } from '#core/types';
import type { Html } from '#kit/html';

export const repost = notYet<[message: Message]>('repost');

/** Writes a post. */
export const openComposer = notYet<[onDone?: () => void]>('openComposer');

/** One post, as lists of them show it. */
export const postCard = notYet<[post: { id: number }], Html>('postCard');
