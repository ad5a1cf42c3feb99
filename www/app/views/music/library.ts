import { notYet } from '#core/notyet';

/** Puts a track of the library among those the user likes, or takes it away. Tells which. */
export const likeTrack = notYet<[trackId: number], Promise<boolean>>('likeTrack');

/** Puts a track of the library into the user's own music. */
export const copyTrack = notYet<[trackId: number], Promise<void>>('copyTrack');
