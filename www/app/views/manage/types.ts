import type { Chat, User } from '#core/types';

/** Somebody who was sent away from a chat and can't come back. */
export interface Ban {
  user_id: number;
  user?: User | null;
  /** The name of who did it. */
  by?: string | null;
  reason?: string | null;
}

/** The open page of a chat's settings, or of a part of them. */
export interface Managed {
  id: number;
  /** The record as it is by now. */
  readonly chat: Chat;
}
