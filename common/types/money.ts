import type { User } from './people';

/** A term of the subscription. */
export interface PremiumPlan {
  key: string;
  title: string;
  months: number;
  /** Rubles. */
  price: number;
  /** The discount in percent, compared with single months. */
  save?: number;
  /** An earlier price, shown struck through. */
  old_price?: number | null;
  /** A short label: "Хит". */
  badge?: string;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

export type GiftTier = 'common' | 'rare' | 'epic' | 'legendary' | 'limited';

/** How a gift looks and what it costs. */
export interface Gift {
  name: string;
  emoji: string;
  /** The path of a picture or a looped video. Without it, the emoji is shown. */
  media?: string | null;
  media_type?: 'image' | 'video';
  /** Rubles. */
  price: number;
  tier?: GiftTier;
  /** The size of a limited edition, and the number of this copy. */
  limit?: number;
  serial?: number;
  /** Two colours, `#rrggbb`. */
  bg?: [string, string];
}

/** A gift that can be sent. */
export interface GiftCatalogItem extends Gift {
  key: string;
  /** How many copies of a limited edition are left. */
  left?: number;
  /** Not sold any more. */
  retired?: boolean;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

/** A gift that somebody has. */
export interface OwnedGift extends Gift {
  id: number;
  /** Only its owner sees it. */
  hidden?: boolean;
  /** Who has given it, if the reader may know. */
  from?: User;
  /** How its owner got it, if it wasn't a present: "market", "auction", "transfer" or "admin". */
  acquired?: string;
  /** The message with it. */
  message?: string;
  created_at: number;
  on_market?: boolean;
}

/** The kind of an operation. Both sides of one have their own kind. A newer service may send others. */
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

/** Income or expenses. */
export type WalletSide = 'in' | 'out';

export interface WalletOperation {
  id: number;
  kind: OperationKind;
  incoming: boolean;
  /** In rubles, always positive. */
  amount: number;
  comment?: string;
  created_at: number;
  /** The person on the other side. */
  other?: User;
}

export interface WalletInfo {
  /** Rubles. */
  balance: number;
  /** Rubles that can be spent but not withdrawn: they come from the beginning balance. */
  tied?: number;
  /** One page, the newest first. */
  history: WalletOperation[];
  /** The parameter for the next page. */
  next?: number;
  /** The smallest sum that can be withdrawn. */
  withdraw_min?: number;
  /** Rubles in withdrawals that aren't decided yet. */
  pending_withdraw?: number;
}
