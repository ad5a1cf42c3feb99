import { opens } from '#kit/opens';

/** What the page of a server and its menu lead to. */
export const openEvents = opens(async () => (await import('./events/list')).openEvents);

/** The members, by their roles. */
export const openMembers = opens(async () => (await import('./people/members')).openMembers);

/** What is asked of newcomers, and where silent people in voice channels go. */
export const securitySettings = opens(async () => (await import('./rights/security')).securitySettings);

/** What the service lets nobody write. */
export const openAutomod = opens(async () => (await import('./order/automod')).openAutomod);

/** Who did what to keep order. */
export const openAudit = opens(async () => (await import('./order/audit')).openAudit);

export const openServerEmoji = opens(async () => (await import('./emoji')).openServerEmoji);

/** How the server stands in the catalogue. */
export const editCatalog = opens(async () => (await import('./catalog/listing')).editCatalog);
