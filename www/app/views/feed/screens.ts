import { opens } from '#kit/opens';

const compose = opens(async () => (await import('./composer')).openComposer);

/** Writes a post. `onDone` is called once it is published. */
export const openComposer = (onDone?: () => void): void => void compose(onDone);

/** Passes a channel's message on to the own readers. */
export const repost = opens(async () => (await import('./repost')).repost);
