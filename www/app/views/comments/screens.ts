import { opens } from '#kit/opens';

const withSheet = () => import('./sheet');

export const openMessageComments = opens(async () => (await withSheet()).openMessageComments);

/** `onCount` gets the number of comments after every change. */
export const openPostComments = opens(async () => (await withSheet()).openPostComments);
