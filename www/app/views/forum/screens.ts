import { opens } from '#kit/opens';

export const openForum = opens(async () => (await import('./open')).openForum);

/** Makes a new topic when none is given. */
export const editTopic = opens(async () => (await import('./edit')).editTopic);
