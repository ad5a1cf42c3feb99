import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** A note went into another folder. */
    'saved:refresh': undefined;
  }
}
