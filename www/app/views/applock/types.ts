import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The code is asked for: what stands above the lock names nobody from now on. */
    'applock:shut': undefined;
    /** The code was given: what lay open beneath the lock is seen again. */
    'applock:opened': undefined;
  }
}
