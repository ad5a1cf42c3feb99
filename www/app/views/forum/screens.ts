import { opens } from '#kit/opens';

export const openForum = opens(async () => (await import('./open')).openForum);

/** Edits a topic, or creates one when none is given. */
export const editTopic = opens(async () => (await import('./edit')).editTopic);
