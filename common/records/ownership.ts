import type { User } from '../types';

/** The sale of a chat, as its owner sees it. */
export interface OwnershipState {
  /** The service's share in percent. */
  fee: number;
  /** The current offer. */
  pending: { id: number; buyer: User; price: number; expires_at: number } | null;
}
