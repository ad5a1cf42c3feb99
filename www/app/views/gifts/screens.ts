import { opens } from '#kit/opens';

/** Lets the user choose a gift for somebody. */
export const sendGift = opens(async () => (await import('./send')).sendGift);

/** Shows a gift that somebody has received. `own`: with the actions of its owner. */
export const openGift = opens(async () => (await import('./owned')).openGift);
