import type { User } from '../types';

export type WithdrawMethod = 'card' | 'phone' | 'game';

/** Rubles on their way out, which somebody of the service has to agree to. */
export interface WithdrawalRequest {
  id: number;
  /** Rubles. */
  amount: number;
  method: WithdrawMethod;
  method_name?: string;
  /** Where to: the number of a card or telephone, or a name in the game. */
  card: string;
  holder?: string;
  status: 'pending' | 'paid' | 'rejected';
  /** Why it was rejected. */
  comment?: string;
  created_at: number;
  processed_at?: number;
}

/** What people have given for the service itself, and what became of it. All sums are rubles. */
export interface SupportSummary {
  total: number;
  /** How many people gave. */
  count: number;
  /** 0 when there is none. */
  goal: number;
  goal_title?: string;
  spent: number;
  left: number;
  /** What the user gave. */
  my?: number;
  /** The user may change the report. */
  is_admin?: boolean;
  spending: { id: number; title: string; amount: number; created_at: number; description?: string }[];
  top: { user: User; amount: number }[];
  /** Without a user when it was given anonymously. */
  recent: { user?: User; amount: number; comment?: string; created_at: number }[];
}
