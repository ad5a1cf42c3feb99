import type { User } from '../types';

/** What an owner can do with their ownership. */
export interface OwnershipState {
  /** What the service keeps of a sale, in percent. */
  fee: number;
  /** What the chat is offered for at the moment, and to whom. */
  pending: { id: number; buyer: User; price: number; expires_at: number } | null;
}
