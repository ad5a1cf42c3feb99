import { notYet } from '#core/notyet';

export const openInvite = notYet<[code: string]>('openInvite');
