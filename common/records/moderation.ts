import type {} from '../types';

export type Reported = 'message' | 'post' | 'user' | 'chat';

declare module '../types' {
  interface Chat {
    /** Until when the user is silenced here. */
    silenced_until?: number | null;
  }
  interface ChatMember {
    /** Until when they are silenced. */
    muted_until?: number;
  }
}
