import { notYet } from '#core/notyet';
import type { Chat, Role } from '#core/types';
import { opens } from '#kit/opens';
import type { ServerView } from './view';

/** What the page of a server and its menu lead to. */
export const openEvents = notYet<[server: ServerView]>('openEvents');

/** The members, by their roles. */
export const openMembers = opens(async () => (await import('./members')).openMembers);

/** What is asked of newcomers, and where silent people in voice channels go. */
export const securitySettings = opens(async () => (await import('./rights/security')).securitySettings);

export const openAutomod = notYet<[chat: Chat, roles: Role[]]>('openAutomod');

/** Who did what to keep order. */
export const openAudit = notYet<[chat: Chat]>('openAudit');

export const openServerEmoji = notYet<[chat: Chat]>('openServerEmoji');

/** How the server stands in the catalogue. */
export const editCatalog = opens(async () => (await import('./listing')).editCatalog);
