import type { Chat } from '#core/types';

/** How giveaways are drawn and joined. */
export const giveaways = () => import('./parts');

export const createGiveaway = async (chat: Chat): Promise<void> => (await giveaways()).createGiveaway(chat);
