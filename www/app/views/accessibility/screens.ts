import { notYet } from '#core/notyet';

export const a11yPage = notYet<[]>('a11yPage');
