import { notYet } from '#core/notyet';

export const appsSheet = notYet<[]>('appsSheet');
