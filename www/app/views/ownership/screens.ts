import { opens } from '#kit/opens';

/** Lets the owner give a chat away or sell it. */
export const openOwnership = opens(async () => (await import('./page')).openOwnership);
