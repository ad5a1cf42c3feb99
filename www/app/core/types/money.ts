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
}

/** A gift that can be sent. */
export interface GiftCatalogItem {
  key: string;
  name: string;
  emoji: string;
  /** Rubles. */
  price: number;
  tier?: 'common' | 'rare' | 'epic' | 'legendary' | 'limited';
  /** The size of a numbered edition, and how many are left of it. */
  limit?: number;
  left?: number;
  /** The number within the edition. */
  serial?: number;
  /** Two colours, `#rrggbb`. */
  bg?: [string, string];
  /** The path of a picture, or of a film that plays on and on. Without one the emoji stands for the gift. */
  media?: string | null;
  media_type?: 'image' | 'video';
  /** No longer offered. */
  retired?: boolean;
}

/** What an operation was for. Each side of one has its own word. */
export type OperationKind =
  'channel_sub' | 'channel_sub_income' | 'giveaway' | 'giveaway_win' | 'paid_content' | 'paid_content_income' | 'refund' | 'topup';

/** An operation as one person sees it. */
export interface WalletOperation {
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
  history: WalletOperation[];
  /** The smallest sum that can be withdrawn. */
  withdraw_min?: number;
  /** What withdrawals hold that aren't decided yet. */
  pending_withdraw?: number;
}
