import type {} from '#core/types';

declare module '#core/types' {
  interface ServerFrames {
    /** Somebody has published a post; `friend` tells whether it is a friend of the reader. */
    post: { author_id: number; friend?: boolean };
    /** Somebody has deleted a post of theirs. */
    'post:deleted': { id: number };
    /** Under a post whose comments the reader has opened, there are others now. */
    'post:comments': { id: number };
  }
}
