import { api } from '#core/api';
import { ls } from '#core/ls';
import type { ShopCatalog } from './types';

/** Asks what the shop has, and keeps the looks of the user's backgrounds on the device. */
export async function loadShop(): Promise<ShopCatalog> {
  const catalogue = await api.get<ShopCatalog>('/api/shop');
  const own = catalogue.items.filter(({ key, type }) => type === 'bg' && catalogue.owned.includes(key));
  ls.set('shop_bgs', Object.fromEntries(own.map(({ key, css }) => [key, css])));
  return catalogue;
}
