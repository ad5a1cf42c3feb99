import { notYet } from '#core/notyet';

export const openAdmin = notYet<[tab?: string]>('openAdmin');
