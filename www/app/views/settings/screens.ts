import { opens } from '#kit/opens';

export const openWallpapers = opens(async () => (await import('./wallpapers')).openWallpapers);

/** The devices that are signed in. */
export const sessionsPage = opens(async () => (await import('./sessions')).sessionsPage);

export const changePassword = opens(async () => (await import('./password')).changePassword);

/** A link and a code that bring friends here. */
export const inviteFriends = opens(async () => (await import('./invite')).inviteFriends);

export const bugReport = opens(async () => (await import('./bugreport')).bugReport);
