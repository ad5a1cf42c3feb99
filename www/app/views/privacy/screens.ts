import { opens } from '#kit/opens';

/** Who may see or do one thing. */
export const privacyKeyPage = opens(async () => (await import('./rule')).privacyKeyPage);
