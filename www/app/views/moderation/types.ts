import type {} from '#core/events';
import type {} from '#core/types';

export type Reported = 'message' | 'post' | 'user' | 'chat';

declare module '#core/events' {
  interface Events {
    /** Somebody was blocked or is free again. */
    blocks: undefined;
  }
}

declare module '#core/types' {
  interface Chat {
    /** Administrators have forbidden the user to write here until then. */
    silenced_until?: number | null;
  }
  interface ChatMember {
    /** Administrators have forbidden them to write until then. */
    muted_until?: number;
  }
}
