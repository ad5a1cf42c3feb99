import { opens } from '#kit/opens';

/** The page with the roles of a chat. */
export const rolesPage = opens(async () => (await import('./page')).rolesPage);

/** Chooses the role of a group's member, who can have only one. */
export const pickRole = opens(async () => (await import('./pick')).pickRole);

/** Makes a member an administrator, or edits their rights. */
export const adminEditor = opens(async () => (await import('./admin')).adminEditor);
