import { notYet } from '#core/notyet';

export const openUser = notYet<[id: number]>('openUser');
