import { notYet } from '#core/notyet';

export const openVerify = notYet<[]>('openVerify');
