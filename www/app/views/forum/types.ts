import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The conversation of a topic has closed; the forum that it belongs to counts anew. */
    'forum:refresh': number;
  }
}
