import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** A newer release than the installed one is available. */
    'update:available': undefined;
  }
}
