import { notYet } from '#core/notyet';

/** The user's own id leads to their tab. */
export const openUser = notYet<[id: number]>('openUser');

export const editProfile = notYet<[]>('editProfile');
