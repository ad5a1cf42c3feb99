import type { User } from '#core/types';

/** What somebody wrote under a post. */
export interface Comment {
  id: number;
  user: User;
  text: string;
  created_at: number;
}

declare module '#core/types' {
  interface ServerFrames {
    comments: { chat_id: number; id: number; count: number };
  }
}

declare module '#core/events' {
  interface Events {
    /** A comment that wasn't taken is begun again, in the thread of this path. */
    'comment:back': string;
  }
}
