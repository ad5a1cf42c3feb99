import type { Chat, Topic, User } from '#common/types';
import { opens } from '#kit/opens';
import { typeAhead } from './ahead';

export interface OpenChat {
  /** A forum topic, or its id (0 is the general one). */
  topic?: Topic | number;
  jumpTo?: number;
}

const open = opens(async () => (await import('./open')).openChat);

/** Opens the conversation of a chat. `preview` is shown when the chat is not known yet. */
export const openChat = (id: number, preview?: Chat | null, options?: OpenChat): Promise<void> =>
  typeAhead(id, options?.topic, open(id, preview, options));

export interface PrivateReply {
  /** The writer of the message. */
  user: User;
  text: string;
  /** The title of the group in which the message stands. */
  from: string;
}

/** Answers a message of a group in the private chat with its writer. */
export const privateReply = opens(async () => (await import('./privatereply')).privateReply);
