import { opens } from '#kit/opens';

/** The roles of a chat, in their order. */
export const rolesPage = opens(async () => (await import('./page')).rolesPage);

/** Gives a member of a group their one role. */
export const pickRole = opens(async () => (await import('./pick')).pickRole);

/** Makes a member an administrator, or changes what they may do as one. */
export const adminEditor = opens(async () => (await import('./admin')).adminEditor);
