import { opens } from '#kit/opens';

/** The market for stickers and emoji that users have made. */
export const openPackMarket = opens(async () => (await import('./page')).openPackMarket);

/** Shows a pack of the market. */
export const openMarketPack = opens(async () => (await import('./pack')).openMarketPack);

/** The page with the user's own packs. */
export const openCreator = opens(async () => (await import('./creator')).openCreator);
