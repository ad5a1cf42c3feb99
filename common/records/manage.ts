import type { User } from '../types';

/** Somebody who was sent away from a chat and can't come back. */
export interface Ban {
  user_id: number;
  user?: User | null;
  /** The name of who did it. */
  by?: string | null;
  reason?: string | null;
}
