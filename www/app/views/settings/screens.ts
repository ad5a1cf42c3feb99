import { opens } from '#kit/opens';

export const openWallpapers = opens(async () => (await import('./wallpapers')).openWallpapers);

/** The page with the signed-in devices. */
export const sessionsPage = opens(async () => (await import('./sessions')).sessionsPage);

export const changePassword = opens(async () => (await import('./password')).changePassword);

/** The user's invite link with a QR code. */
export const inviteFriends = opens(async () => (await import('./invite')).inviteFriends);

export const bugReport = opens(async () => (await import('./bugreport')).bugReport);
