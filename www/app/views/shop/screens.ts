import { opens } from '#kit/opens';

export const openShop = opens(async () => (await import('./page')).openShop);

/** Shows one of the service's own sticker packs. */
export const openStorePack = opens(async () => (await import('./storepack')).openStorePack);
