import type {} from '../types';

export type Reported = 'message' | 'post' | 'user' | 'chat';

declare module '../types' {
  interface Chat {
    /** Administrators have forbidden the user to write here until then. */
    silenced_until?: number | null;
  }
  interface ChatMember {
    /** Administrators have forbidden them to write until then. */
    muted_until?: number;
  }
}
