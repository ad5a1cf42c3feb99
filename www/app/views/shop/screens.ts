import { opens } from '#kit/opens';

export const openShop = opens(async () => (await import('./page')).openShop);

/** One of the service's own packs of stickers. */
export const openStorePack = opens(async () => (await import('./storepack')).openStorePack);
