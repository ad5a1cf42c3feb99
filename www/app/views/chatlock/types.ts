import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The user was away: what the code had opened is shut again. */
    'chatlock:shut': undefined;
  }
}
