import { notYet } from '#core/notyet';
import type { PrivacyRule } from '#core/types';

/** Who may see or do one thing. */
export const privacyKeyPage = notYet<[key: PrivacyRule]>('privacyKeyPage');
