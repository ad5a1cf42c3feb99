import { opens } from '#kit/opens';

/** Offers the terms of a paid channel. */
export const subscribeToChannel = opens(async () => (await import('./subscribe')).subscribeToChannel);

/** Asks the owner of a channel what a month is to cost. */
export const setChannelPrice = opens(async () => (await import('./price')).setChannelPrice);
