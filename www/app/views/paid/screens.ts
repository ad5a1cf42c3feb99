import { opens } from '#kit/opens';

/** Offers a subscription to a paid channel. */
export const subscribeToChannel = opens(async () => (await import('./subscribe')).subscribeToChannel);

/** Lets the owner set the monthly price of a channel. */
export const setChannelPrice = opens(async () => (await import('./price')).setChannelPrice);
