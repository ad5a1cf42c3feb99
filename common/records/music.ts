import type {} from '../types';

declare module '../types' {
  interface ServerFrames {
    /** The user likes a track now, or no longer does: for all their devices. */
    'track:liked': { id: number; liked: boolean };
  }
}
