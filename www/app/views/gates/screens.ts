import { notYet } from '#core/notyet';

export const showBotcheck = notYet<[]>('showBotcheck');

/** Asks for the e-mail address and its code. One who only wants to change theirs can close it. */
export const emailGate = notYet<[options?: { closable?: boolean; onDone?: () => void }]>('emailGate');
