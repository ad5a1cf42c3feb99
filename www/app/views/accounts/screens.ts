import { notYet } from '#core/notyet';

export const openAuthQr = notYet<[screen: object]>('openAuthQr');

export const confirmCode = notYet<[code: string]>('confirmCode');
