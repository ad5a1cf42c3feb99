import { opens } from '#kit/opens';

export const openEvents = opens(async () => (await import('./events/list')).openEvents);

export const openMembers = opens(async () => (await import('./people/members')).openMembers);

/** Requirements for new members, and the channel for inactive people. */
export const securitySettings = opens(async () => (await import('./rights/security')).securitySettings);

/** Automatic moderation. */
export const openAutomod = opens(async () => (await import('./order/automod')).openAutomod);

/** The log of moderation. */
export const openAudit = opens(async () => (await import('./order/audit')).openAudit);

export const openServerEmoji = opens(async () => (await import('./emoji')).openServerEmoji);

/** The server's entry in the catalogue. */
export const editCatalog = opens(async () => (await import('./catalog/listing')).editCatalog);
