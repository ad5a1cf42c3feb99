import type {} from '#core/types';

declare module '#core/types' {
  interface ServerFrames {
    /** Somebody has published a post; `friend` tells whether it is a friend of the reader. */
    post: { author_id: number; friend?: boolean };
    /** Somebody has deleted a post of theirs. */
    'post:deleted': { id: number };
    /** How many comments a post has now, for those who have opened them, written one or the post. */
    'post:comments': { id: number; count: number };
  }
}
