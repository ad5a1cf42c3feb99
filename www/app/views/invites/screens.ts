import { opens } from '#kit/opens';

/** Shows what a link leads to, by its code, and lets the user in. */
export const openInvite = opens(async () => (await import('./invite')).openInvite);

/** Who can come in, and by which links. */
export const linksPage = opens(async () => (await import('./links')).linksPage);
