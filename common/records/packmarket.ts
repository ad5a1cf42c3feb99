import type { CustomEmoji, PackType, Sticker, User } from '../types';

interface Pack {
  id: number;
  type: PackType;
  title: string;
  /** Of its pictures. */
  count: number;
  /** Rubles; nothing for a free one. */
  price: number;
}

/** A pack that its author offers, as a card of the market shows it. */
export interface MarketPack extends Pack {
  /** Whoever closed their account is nobody any more. */
  author?: User;
  animated: boolean;
  /** The first pictures. */
  sample: Sticker[];
  owned: boolean;
}

/** The same, opened. */
export interface OpenMarketPack extends MarketPack {
  description?: string;
  items: Sticker[];
  /** The user has made it. */
  mine: boolean;
  /** Percent of a sale that the service keeps. */
  fee: number;
  sales: number;
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

/** A pack of the user's own. */
export interface CreatorPack extends Pack {
  /** It stands in the market. */
  listed: boolean;
  /** A moderator has taken it out of there. */
  banned: boolean;
  sales: number;
  /** Rubles that it has brought in. */
  earned: number;
  cover?: Sticker;
}

export interface OpenCreatorPack extends CreatorPack {
  description?: string;
  fee: number;
  items: CustomEmoji[];
}

/** Everything that the user has made, and what came of it. */
export interface CreatorPacks {
  total_earned: number;
  fee: number;
  /** Only subscribers make emoji. */
  premium: boolean;
  packs: CreatorPack[];
}
