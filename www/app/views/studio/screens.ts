import { opens } from '#kit/opens';

/** Opens the studio, in which the owner of a bot writes and runs its program. */
export const openDevStudio = opens(async () => (await import('./page')).openDevStudio);

/** The editor for a bot with a single file. No screen opens it: the studio handles those bots, too. */
export const openScript = opens(async () => (await import('./script/page')).openScript);

/** The reference for scripts of bots. */
export const openDevDocs = opens(async () => (await import('./docs/page')).openDevDocs);
