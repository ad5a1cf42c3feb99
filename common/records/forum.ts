import type { Topic } from '../types';

export interface ForumAnswer {
  /** In the order in which they are shown. */
  topics: Topic[];
  /** Emoji to choose from for a topic. Without them, the client uses its own. */
  icons?: string[];
  can_create: boolean;
  /** The user can manage the topics. */
  is_staff: boolean;
}

declare module '../types' {
  interface ServerFrames {
    'topic:deleted': { chat_id: number; topic_id: number };
    /** With `access`, the topics that the user can see may have changed. */
    'topics:changed': { chat_id: number; access?: true };
  }
}
