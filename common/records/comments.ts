/*
 * Describes a post's comment and merges a `comments` frame into `ServerFrames`.
 */
import type { User } from '../types';

/** A comment under a post. */
export interface Comment {
  id: number;
  user: User;
  text: string;
  created_at: number;
}

declare module '../types' {
  interface ServerFrames {
    /**
     * Carries only a count, no `Comment` objects.
     */
    comments: { chat_id: number; id: number; count: number };
  }
}
