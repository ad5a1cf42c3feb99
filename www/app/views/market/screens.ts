import { notYet } from '#core/notyet';

export const openPackMarket = notYet<[kind?: 'stickers' | 'emoji']>('openPackMarket');

/** Packs of one's own, and what they earn. */
export const openCreator = notYet<[]>('openCreator');
