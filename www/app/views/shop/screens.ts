import { notYet } from '#core/notyet';

export const openShop = notYet<[tab?: 'frame' | 'bg' | 'stickers']>('openShop');

export const openStorePack = notYet<[id: number, onDone?: () => void]>('openStorePack');
