import type { ShopItem } from './types';

export const openShop = async (tab?: ShopItem['type']): Promise<void> => (await import('./page')).openShop(tab);

/** One of the service's own packs of stickers. */
export const openStorePack = async (id: number): Promise<void> => (await import('./storepack')).openStorePack(id);
