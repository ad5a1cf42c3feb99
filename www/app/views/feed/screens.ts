import { opens } from '#kit/opens';

const compose = opens(async () => (await import('./composer')).openComposer);

/** Opens the sheet for a new post. `onDone` runs after it is published. */
export const openComposer = (onDone?: () => void): void => void compose(onDone);

/** Reposts a channel's message to the user's own readers. */
export const repost = opens(async () => (await import('./repost')).repost);
