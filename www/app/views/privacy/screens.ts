import { opens } from '#kit/opens';

/** The page of one privacy rule. */
export const privacyKeyPage = opens(async () => (await import('./rule')).privacyKeyPage);
