import { opens } from '#kit/opens';

/** The page that sells subscriptions, for the user or as a gift. */
export const openPremium = opens(async () => (await import('./page')).openPremium);

/** Lets subscribers style their profile. */
export const openProfileStyle = opens(async () => (await import('./style')).openProfileStyle);
