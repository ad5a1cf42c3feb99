import { notYet } from '#core/notyet';

export const openStorage = notYet<[]>('openStorage');
