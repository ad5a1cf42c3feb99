import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The application was locked: screens above the lock have to hide names. */
    'applock:shut': undefined;
    /** The code was correct, and the screens beneath the lock are visible again. */
    'applock:opened': undefined;
  }
}
