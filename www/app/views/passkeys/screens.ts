import { notYet } from '#core/notyet';

export const passkeysPage = notYet<[]>('passkeysPage');
