/*
 * Opens the shop page with its three tabs and keeps the chosen shelf up to date. The current tab
 * steers both what is requested and how the answer is drawn, and the last answer is kept for the
 * tap handlers. Switching tabs, finished actions and changed stickers all lead to a reload of the
 * same shelf.
 */
import type { ShopCatalog, ShopItem, StorePack } from '#common/records/shop';
import type { PackType } from '#common/types';
import { payHero } from '#components/paylook';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { onActs } from '#kit/actions';
import { choices, segmented } from '#kit/choices';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { openPackMarket } from '#screens';
import { loadShop } from './catalogue';
import { backgroundShelf, frameShelf, lookActs } from './looks';
import { openStorePack, packActs, packShelf, storePacks } from './storepack';
import './shop.css';

type Tab = ShopItem['type'];

const TABS: { value: Tab; label: string }[] = [
  { value: 'frame', label: 'Рамки' },
  { value: 'bg', label: 'Фоны' },
  { value: 'stickers', label: 'Стикеры' },
];

/** The service's shop for frames, wallpapers and stickers. */
export function openShop(tab: Tab = 'frame'): void {
  const { el, signal } = page({
    transparentHead: true,
    body: html`
      <div class="page-body">
        ${payHero(icon('bag', 38), 'Магазин', 'Рамки для аватарки, фоны чатов и наборы стикеров', 'low')}
        ${segmented('Раздел магазина', TABS, tab)}
        <div class="shop-shelf"></div>
      </div>`,
  });
  el.ariaLabel = 'Магазин';
  // Has no value until the first answer is drawn. The actions only need it once there are articles
  // to tap.
  let catalogue: ShopCatalog;
  let packs: StorePack[] = [];

  const box = $('.shop-shelf', el)!;
  const shelf = remote(box, {
    load() {
      // The sticker packs are requested for their own tab only. The empty list keeps the answer a
      // pair, so draw can take it apart in the same way for each tab.
      const store = tab === 'stickers' ? api.get('/api/stickers/store', { as: storePacks }) : [];
      return Promise.all([loadShop(), store]);
    },
    draw(answer) {
      [catalogue, packs] = answer;
      if (tab === 'stickers') redraw(box, packShelf(packs));
      else redraw(box, tab === 'frame' ? frameShelf(catalogue) : backgroundShelf(catalogue));
    },
    waits: html`<span class="spin"></span>`,
    signal,
  });
  choices($('.segmented', el)!, (value) => {
    // The tab must change before the reload, since load and draw both read it.
    tab = value as Tab;
    void shelf.reload(true);
  });
  bus.on('stickers:changed', () => void shelf.reload(), { signal });
  // The handlers get functions instead of the values, because catalogue and packs are assigned
  // anew with each answer.
  onActs(el, {
    ...lookActs(() => catalogue, shelf.reload),
    ...packActs((id) => packs.find((pack) => pack.id === id)!),
    open: ({ dataset }) => openStorePack(Number(dataset.id)),
    market: ({ dataset }) => openPackMarket(dataset.id as PackType),
  });
}
