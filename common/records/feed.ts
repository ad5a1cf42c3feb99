import type {} from '../types';

declare module '../types' {
  interface ServerFrames {
    /** A new post. `friend`: its author is a friend of the reader. */
    post: { author_id: number; friend?: boolean };
    /** A post was deleted. */
    'post:deleted': { id: number };
    /** New likes, for the author and for other devices of the reader. */
    'post:likes': { id: number; liked: boolean; likes: number };
    /** A new number of comments, for those who have them open and for the people involved. */
    'post:comments': { id: number; count: number };
  }
}
