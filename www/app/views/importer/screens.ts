import { opens } from '#kit/opens';

/** Imports chats from another messenger. */
export const openImport = opens(async () => (await import('./page')).openImport);
