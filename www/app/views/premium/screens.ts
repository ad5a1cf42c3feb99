import { opens } from '#kit/opens';

/** What the subscription brings, and the way to buy or give it. */
export const openPremium = opens(async () => (await import('./page')).openPremium);

/** Lets subscribers dress their profile. */
export const openProfileStyle = opens(async () => (await import('./style')).openProfileStyle);
