import { notYet } from '#core/notyet';

/** People from the phone book who are here. */
export const discoverPage = notYet<[]>('discoverPage');
