import type { Message } from '#common/types';
import { saverActive, settings } from '#core/settings';
import { isMe } from '#core/state';

/** Messages whose media the user asked for while data saving holds them back. */
export const dsLoaded = new Set<number>();

/** Whether a message's media wait for a tap: all of them to save data, GIFs also where nothing is to play by itself. */
export const heldBack = ({ id, type, pending, sender }: Message): boolean =>
  (saverActive() || (type === 'gif' && !settings.autoplayGif)) && !pending && !isMe(sender) && !dsLoaded.has(id ?? 0);
