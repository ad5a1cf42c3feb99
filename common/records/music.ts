import type {} from '../types';

declare module '../types' {
  interface ServerFrames {
    /** The user has liked a track, or taken it back, on any of their devices. */
    'track:liked': { id: number; liked: boolean };
  }
}
