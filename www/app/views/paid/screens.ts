import type { Chat } from '#core/types';

/** Offers the terms of a paid channel. */
export const subscribeToChannel = async (chat: Chat): Promise<void> => (await import('./subscribe')).subscribeToChannel(chat);

/** Asks the owner of a channel what a month is to cost. */
export const setChannelPrice = async (chat: Chat): Promise<void> => (await import('./price')).setChannelPrice(chat);
