import type { Message } from '#common/types';
import { saverActive, settings } from '#core/settings';
import { isMe } from '#core/state';

/** Messages whose media the user has loaded with a tap in spite of data saving. */
export const dsLoaded = new Set<number>();

/** Whether a message's media load only after a tap: everything while data saving is on, and GIFs when autoplay is off. */
export const heldBack = ({ id, type, pending, sender }: Message): boolean =>
  (saverActive() || (type === 'gif' && !settings.autoplayGif)) && !pending && !isMe(sender) && !dsLoaded.has(id ?? 0);
