import { notYet } from '#core/notyet';

export const openWallpapers = notYet<[]>('openWallpapers');

/** The devices that are signed in. */
export const sessionsPage = notYet<[]>('sessionsPage');

export const changePassword = notYet<[]>('changePassword');

/** A link and a code that bring friends here. */
export const inviteFriends = notYet<[]>('inviteFriends');

export const bugReport = notYet<[]>('bugReport');
