import { notYet } from '#core/notyet';

export const openWallpapers = async (): Promise<void> => (await import('./wallpapers')).openWallpapers();

/** The devices that are signed in. */
export const sessionsPage = async (): Promise<void> => (await import('./sessions')).sessionsPage();

/** The user's invitation, as a code and a link. */
export const inviteFriends = async (): Promise<void> => (await import('./invite')).inviteFriends();

export const changePassword = async (): Promise<void> => (await import('./password')).changePassword();

export const changePassword = notYet<[]>('changePassword');

/** A link and a code that bring friends here. */
export const inviteFriends = notYet<[]>('inviteFriends');

export const bugReport = notYet<[]>('bugReport');
