import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The conversation of a topic has closed, so the forum updates its unread counts. */
    'forum:refresh': number;
  }
}
