import type { Sticker } from '../types';

export interface ShopItem {
  key: string;
  type: 'frame' | 'bg' | 'stickers';
  title: string;
  /** Rubles. */
  price: number;
  /** The CSS `background` of a chat background. */
  css?: string;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

export interface ShopCatalog {
  items: ShopItem[];
  /** The keys of bought items. */
  owned: string[];
  /** The frame around the user's avatar. */
  frame?: string | null;
}

/** A sticker pack of the service itself. */
export interface StorePack {
  id: number;
  title: string;
  count: number;
  /** Free for subscribers. */
  premium: boolean;
  cover?: Sticker;
  sample: Sticker[];
  owned: boolean;
  /** Rubles for everybody, and for this user. */
  price: number;
  my_price: number;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

export interface OpenStorePack extends StorePack {
  stickers: Sticker[];
}
