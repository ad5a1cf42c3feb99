import type {} from '#core/types';

declare module '#core/types' {
  interface ServerFrames {
    /** The user likes a track now, or no longer does: for all their devices. */
    'track:liked': { id: number; liked: boolean };
  }
}
