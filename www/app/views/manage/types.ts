import type { Chat } from '#common/types';

/** The open page of a chat's settings, or of a part of them. */
export interface Managed {
  id: number;
  /** The record as it is by now. */
  readonly chat: Chat;
}
