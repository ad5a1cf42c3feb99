import { opens } from '#kit/opens';

/** Brings a history along from another messenger. */
export const openImport = opens(async () => (await import('./page')).openImport);
