import { notYet } from '#core/notyet';

/** The accounts of this device, as a block for the settings. */
export const accountsBlock = notYet<[], Promise<HTMLElement>>('accountsBlock');
