import type { Chat } from '#common/types';

/** The open settings of a chat, for their pages. */
export interface Managed {
  id: number;
  /** Always the latest record. */
  readonly chat: Chat;
}
