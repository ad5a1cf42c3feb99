import type { User } from '../types';

export type WithdrawMethod = 'card' | 'phone' | 'game';

/** A request to withdraw rubles. The staff decides about it. */
export interface WithdrawalRequest {
  id: number;
  /** Rubles. */
  amount: number;
  method: WithdrawMethod;
  method_name?: string;
  /** The number of a card or phone, or a name in a game. */
  card: string;
  holder?: string;
  status: 'pending' | 'paid' | 'rejected';
  /** The reason of a rejection. */
  comment?: string;
  created_at: number;
  processed_at?: number;
}

/** Donations for the service itself, and how they were spent. In rubles. */
export interface SupportSummary {
  total: number;
  /** How many people have donated. */
  count: number;
  /** 0 without a goal. */
  goal: number;
  goal_title?: string;
  spent: number;
  left: number;
  /** The user's own donations. */
  my?: number;
  /** The user can edit the report. */
  is_admin?: boolean;
  spending: { id: number; title: string; amount: number; created_at: number; description?: string }[];
  top: { user: User; amount: number }[];
  /** `user` is missing for anonymous donations. */
  recent: { user?: User; amount: number; comment?: string; created_at: number }[];
}
