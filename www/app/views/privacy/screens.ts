import type { PrivacyRule } from '#core/types';

/** Who may see or do one thing. */
export const privacyKeyPage = async (rule: PrivacyRule): Promise<void> => (await import('./rule')).privacyKeyPage(rule);
