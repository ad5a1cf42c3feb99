import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The code was given: what lay open beneath the lock is seen again. */
    'applock:opened': undefined;
  }
}
