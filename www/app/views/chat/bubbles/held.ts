import { saverActive } from '#core/settings';
import { isMe } from '#core/state';
import type { Message } from '#core/types';

/** Messages whose media the user asked for while data saving holds them back. */
export const dsLoaded = new Set<number>();

/** Whether data saving leaves a message's media on the service until a tap. */
export const heldBack = ({ id, pending, sender }: Message): boolean => saverActive() && !pending && !isMe(sender) && !dsLoaded.has(id ?? 0);
