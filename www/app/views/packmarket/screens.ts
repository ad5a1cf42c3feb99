import { opens } from '#kit/opens';

/** Packs that people have drawn, to buy or to have for nothing. */
export const openPackMarket = opens(async () => (await import('./page')).openPackMarket);

/** One of these packs with all that is in it. */
export const openMarketPack = opens(async () => (await import('./pack')).openMarketPack);

/** Packs of one's own, and what they earn. */
export const openCreator = opens(async () => (await import('./creator')).openCreator);
