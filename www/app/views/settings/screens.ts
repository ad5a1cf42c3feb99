export const openWallpapers = async (): Promise<void> => (await import('./wallpapers')).openWallpapers();

/** The devices that are signed in. */
export const sessionsPage = async (): Promise<void> => (await import('./sessions')).sessionsPage();

export const changePassword = async (): Promise<void> => (await import('./password')).changePassword();

/** A link and a code that bring friends here. */
export const inviteFriends = async (): Promise<void> => (await import('./invite')).inviteFriends();

export const bugReport = async (): Promise<void> => (await import('./bugreport')).bugReport();
