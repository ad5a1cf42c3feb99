import type { User } from './people';

/** One term of the subscription that can be bought. */
export interface PremiumPlan {
  key: string;
  title: string;
  months: number;
  /** Rubles. */
  price: number;
  /** How many percent less than month by month. */
  save?: number;
  /** An earlier price, to be seen struck out. */
  old_price?: number | null;
  /** A few words on it: "Хит". */
  badge?: string;
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

export type GiftTier = 'common' | 'rare' | 'epic' | 'legendary' | 'limited';

/** What a gift looks like and costs, wherever it is shown. */
export interface Gift {
  name: string;
  emoji: string;
  /** The path of a picture, or of a film that plays on and on. Without one the emoji stands for the gift. */
  media?: string | null;
  media_type?: 'image' | 'video';
  /** Rubles. */
  price: number;
  tier?: GiftTier;
  /** The size of a numbered edition, and the number within it. */
  limit?: number;
  serial?: number;
  /** Two colours, `#rrggbb`. */
  bg?: [string, string];
}

/** A gift that can be sent. */
export interface GiftCatalogItem extends Gift {
  key: string;
  /** How many there still are of a numbered edition. */
  left?: number;
  /** No longer offered. */
  retired?: boolean;
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

/** A gift that somebody has. */
export interface OwnedGift extends Gift {
  id: number;
  /** Only its owner sees it. */
  hidden?: boolean;
  /** Who gave it, as far as the reader may know. */
  from?: User;
  /** How it was obtained, where it wasn't simply given: "market", "auction", "transfer" or "admin". */
  acquired?: string;
  /** The words that came with it. */
  message?: string;
  created_at: number;
  on_market?: boolean;
}

/** What an operation was for. Each side of one has its own word; services may know more of them. */
export type OperationKind =
  | 'admin'
  | 'bot_payment'
  | 'channel_sub'
  | 'channel_sub_income'
  | 'donate'
  | 'earn'
  | 'gift'
  | 'gift_sell'
  | 'giveaway'
  | 'giveaway_win'
  | 'market_buy'
  | 'market_sale'
  | 'paid_content'
  | 'paid_content_income'
  | 'premium'
  | 'project_donation'
  | 'referral'
  | 'refund'
  | 'shop'
  | 'topup'
  | 'transfer'
  | 'withdraw';

/** An operation as one person sees it. */
/** Money that came in, or that went out. */
export type WalletSide = 'in' | 'out';

export interface WalletOperation {
  id: number;
  kind: OperationKind;
  incoming: boolean;
  /** Rubles, always above nothing. */
  amount: number;
  comment?: string;
  created_at: number;
  /** The person on the other side. */
  other?: User;
}

export interface WalletInfo {
  /** Rubles. */
  balance: number;
  /** So many of them can be spent, but not withdrawn: what accounts begin with. */
  tied?: number;
  /** The newest first, a page of them. */
  history: WalletOperation[];
  /** What to ask the next page with. */
  next?: number;
  /** The smallest sum that can be withdrawn. */
  withdraw_min?: number;
  /** What withdrawals hold that aren't decided yet. */
  pending_withdraw?: number;
}
