import type { CustomEmoji, PackType, Sticker, User } from '../types';

interface Pack {
  id: number;
  type: PackType;
  title: string;
  /** The number of pictures. */
  count: number;
  /** Rubles, 0 for a free pack. */
  price: number;
}

/** A pack in the market's list. */
export interface MarketPack extends Pack {
  /** Missing once the account is closed. */
  author?: User;
  animated: boolean;
  /** The first pictures. */
  sample: Sticker[];
  owned: boolean;
}

/** A pack in the market with everything about it. */
export interface OpenMarketPack extends MarketPack {
  description?: string;
  items: Sticker[];
  /** The user is its author. */
  mine: boolean;
  /** The service's share of a sale in percent. */
  fee: number;
  sales: number;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

/** A pack that the user has made. */
export interface CreatorPack extends Pack {
  /** Whether the market shows it. */
  listed: boolean;
  /** Moderators have removed it from the market. */
  banned: boolean;
  sales: number;
  /** Income in rubles. */
  earned: number;
  cover?: Sticker;
}

export interface OpenCreatorPack extends CreatorPack {
  description?: string;
  fee: number;
  items: CustomEmoji[];
}

/** All packs of the user, with their income. */
export interface CreatorPacks {
  total_earned: number;
  fee: number;
  /** Only subscribers can make emoji packs. */
  premium: boolean;
  packs: CreatorPack[];
}
