import type { Topic } from '../types';

export interface ForumAnswer {
  /** In the order in which they show. */
  topics: Topic[];
  /** The emoji that a topic can have; the client has its own. */
  icons?: string[];
  can_create: boolean;
  /** The user keeps order among the topics. */
  is_staff: boolean;
}

declare module '../types' {
  interface ServerFrames {
    'topic:deleted': { chat_id: number; topic_id: number };
    /** With `access`, some may be hidden from the user now, or shown. */
    'topics:changed': { chat_id: number; access?: true };
  }
}
