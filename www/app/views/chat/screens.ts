import type { Chat, Topic, User } from '#core/types';

export interface OpenChat {
  /** A forum topic, or its id (0 is the general one). */
  topic?: Topic | number;
  /** The message to open at. */
  jumpTo?: number;
}

export const openChat = async (id: number, preview?: Chat | null, options?: OpenChat): Promise<void> =>
  (await import('./open')).openChat(id, preview, options);

export interface PrivateReply {
  /** Who wrote the message. */
  user: User;
  text: string;
  /** The group in which it stands. */
  from: string;
}

/** Answers a message of a group in the private chat with its writer. */
export const privateReply = async (request: PrivateReply): Promise<void> => (await import('./privatereply')).privateReply(request);
