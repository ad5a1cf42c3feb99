import { notYet } from '#core/notyet';

/** Shows a code on the sign-in screen, for a phone to scan. */
export const openAuthQr = notYet<[screen: object]>('openAuthQr');

export const confirmCode = notYet<[code: string]>('confirmCode');

export const scanAndConfirm = notYet<[], Promise<void>>('scanAndConfirm');
