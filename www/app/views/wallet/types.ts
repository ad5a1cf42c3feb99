import type { User } from '#core/types';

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
}

declare module '#core/types' {
  interface ServerFrames {
    wallet: { balance: number };
  }
}
