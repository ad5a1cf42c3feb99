import type { Topic, User } from '#core/types';
import { opens } from '#kit/opens';

export interface OpenChat {
  /** A forum topic, or its id (0 is the general one). */
  topic?: Topic | number;
  /** The message to open at. */
  jumpTo?: number;
}

export const openChat = opens(async () => (await import('./open')).openChat);

export interface PrivateReply {
  /** Who wrote the message. */
  user: User;
  text: string;
  /** The group in which it stands. */
  from: string;
}

/** Answers a message of a group in the private chat with its writer. */
export const privateReply = opens(async () => (await import('./privatereply')).privateReply);
