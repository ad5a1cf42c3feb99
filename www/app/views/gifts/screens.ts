import { opens } from '#kit/opens';

/** Lets the user choose a gift for somebody. */
export const sendGift = opens(async () => (await import('./send')).sendGift);

/** A gift that somebody has. On the user's `own` shelf there is more to do with it. */
export const openGift = opens(async () => (await import('./owned')).openGift);
