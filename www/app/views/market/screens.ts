import { notYet } from '#core/notyet';

export const openPackMarket = notYet<[kind?: 'stickers' | 'emoji']>('openPackMarket');
