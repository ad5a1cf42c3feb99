import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The protected chats have been locked again. */
    'chatlock:shut': undefined;
  }
}
