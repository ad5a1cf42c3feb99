import { notYet } from '#core/notyet';

export const openPremium = notYet<[]>('openPremium');

export const openProfileStyle = notYet<[]>('openProfileStyle');
