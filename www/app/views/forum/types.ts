import type {} from '#core/events';
import type {} from '#core/types';

declare module '#core/events' {
  interface Events {
    /** The conversation of a topic has closed; the forum that it belongs to counts anew. */
    'forum:refresh': number;
  }
}

declare module '#core/types' {
  interface ServerFrames {
    'topic:deleted': { chat_id: number; topic_id: number };
    'topics:changed': { chat_id: number };
  }
}
