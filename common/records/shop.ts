import type { Sticker } from '../types';

export interface ShopItem {
  key: string;
  type: 'frame' | 'bg' | 'stickers';
  title: string;
  /** Rubles. */
  price: number;
  /** What a background looks like, as a value of that property. */
  css?: string;
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

export interface ShopCatalog {
  items: ShopItem[];
  /** The keys of what the user has bought. */
  owned: string[];
  /** The frame that the user wears. */
  frame?: string | null;
}

/** A pack of stickers from the service itself. */
export interface StorePack {
  id: number;
  title: string;
  count: number;
  /** It comes with the subscription. */
  premium: boolean;
  cover?: Sticker;
  sample: Sticker[];
  owned: boolean;
  /** Rubles for everybody, and for this user. */
  price: number;
  my_price: number;
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

export interface OpenStorePack extends StorePack {
  stickers: Sticker[];
}
