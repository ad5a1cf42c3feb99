import { notYet } from '#core/notyet';

export const offerProxy = notYet<[query: string]>('offerProxy');
