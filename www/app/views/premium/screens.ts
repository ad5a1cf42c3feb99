/** What the subscription brings, and the way to buy or give it. */
export const openPremium = async (): Promise<void> => (await import('./page')).openPremium();

/** Lets subscribers dress their profile. */
export const openProfileStyle = async (): Promise<void> => (await import('./style')).openProfileStyle();
