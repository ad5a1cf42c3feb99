import { opens } from '#kit/opens';

/** Opens the place where the owner of a bot writes its program, starts it and watches it work. */
export const openDevStudio = opens(async () => (await import('./page')).openDevStudio);

/** The same for a bot whose program is a single file. No screen leads there: the studio opens those bots, too. */
export const openScript = opens(async () => (await import('./script/page')).openScript);

/** What the scripts of bots can do. */
export const openDevDocs = opens(async () => (await import('./docs/page')).openDevDocs);
