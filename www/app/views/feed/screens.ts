import { opener } from '#core/async';
import type { Message } from '#core/types';

const withComposer = opener(() => import('./composer'));

/** Writes a post. `onDone` is called once it is published. */
export const openComposer = (onDone?: () => void): void => withComposer((part) => part.openComposer(onDone));

/** Passes a channel's message on to the own readers. */
export const repost = async (message: Message): Promise<void> => (await import('./repost')).repost(message);
