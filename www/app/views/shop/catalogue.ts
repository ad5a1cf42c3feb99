/*
 * Fetches and checks the shop's catalogue, and keeps the CSS and names of owned wallpapers on the
 * device, where they can be used without a request.
 */
import type { ShopCatalog, ShopItem } from '#common/records/shop';
import { api } from '#core/api';
import { ls } from '#core/ls';
import { all, number, record, text, word } from '#core/records';

const item = record<ShopItem>({ key: text, type: word, title: text, price: number, css: text }, ['key', 'type', 'price'], { title: '' });
const answer = record<ShopCatalog>({ items: all(item), owned: all(text), frame: text }, ['items'], { owned: [] });

/** Fetches the shop's catalogue, and stores the CSS of the user's wallpapers on the device. */
export async function loadShop(): Promise<ShopCatalog> {
  const catalogue = await api.get('/api/shop', { as: answer });
  // Owned keys may belong to frames as well, so the type is checked too. Both stores are replaced
  // as a whole, and wallpapers no longer owned drop out.
  const own = catalogue.items.filter(({ key, type }) => type === 'bg' && catalogue.owned.includes(key));
  ls.set('shop_bgs', Object.fromEntries(own.map(({ key, css }) => [key, css])));
  ls.set('shop_names', Object.fromEntries(own.map(({ key, title }) => [key, title])));
  return catalogue;
}
