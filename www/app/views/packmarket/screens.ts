import type { PackType } from '#core/types';

/** Packs that people have drawn, to buy or to have for nothing. */
export const openPackMarket = async (type?: PackType): Promise<void> => (await import('./page')).openPackMarket(type);

/** One of these packs with all that is in it. */
export const openMarketPack = async (id: number): Promise<void> => (await import('./pack')).openMarketPack(id);

/** Packs of one's own, and what they earn. */
export const openCreator = async (): Promise<void> => (await import('./creator')).openCreator();
