import type { User } from '../types';

/** Somebody who was banned from a chat. */
export interface Ban {
  user_id: number;
  user?: User | null;
  /** The name of the administrator. */
  by?: string | null;
  reason?: string | null;
}
