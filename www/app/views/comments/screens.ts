import type { Chat, Message, Post } from '#core/types';

const withSheet = () => import('./sheet');

export const openMessageComments = async (message: Message, chat: Chat): Promise<void> =>
  (await withSheet()).openMessageComments(message, chat);

/** `onCount` hears how many comments there are after every change. */
export const openPostComments = async (post: Post, onCount: (count: number) => void): Promise<void> =>
  (await withSheet()).openPostComments(post, onCount);
