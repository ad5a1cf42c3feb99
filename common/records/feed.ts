import type {} from '../types';

declare module '../types' {
  interface ServerFrames {
    /** Somebody has published a post; `friend` tells whether it is a friend of the reader. */
    post: { author_id: number; friend?: boolean };
    /** Somebody has deleted a post of theirs. */
    'post:deleted': { id: number };
    /** How many like a post now, and whether the reader does: for whoever has just changed that, and for its author. */
    'post:likes': { id: number; liked: boolean; likes: number };
    /** How many comments a post has now, for those who have opened them, written one or the post. */
    'post:comments': { id: number; count: number };
  }
}
