import type {} from '#core/types';

declare module '#core/types' {
  interface ServerFrames {
    /** Somebody has published a post. */
    post: { author_id: number };
    /** Somebody has deleted a post of theirs. */
    'post:deleted': { id: number };
  }
}
