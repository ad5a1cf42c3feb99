import { opens } from '#kit/opens';

/** Shows the chat behind an invite link, by its code. */
export const openInvite = opens(async () => (await import('./invite')).openInvite);

/** The page with the access to a group or channel. */
export const linksPage = opens(async () => (await import('./links')).linksPage);
