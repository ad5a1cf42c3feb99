import { notYet } from '#core/notyet';

export const openImport = notYet<[]>('openImport');
