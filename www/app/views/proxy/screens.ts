import { notYet } from '#core/notyet';

export const proxyPage = notYet<[]>('proxyPage');

/** Takes what follows the question mark of a proxy link. */
export const offerProxy = notYet<[query: string]>('offerProxy');
