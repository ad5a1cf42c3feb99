import { notYet } from '#core/notyet';

export const openWallpapers = notYet<[]>('openWallpapers');

/** The devices that are signed in. */
export const sessionsPage = notYet<[]>('sessionsPage');

export const privacyKeyPage = notYet<[key: string]>('privacyKeyPage');
