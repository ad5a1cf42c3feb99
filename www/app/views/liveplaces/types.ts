import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** Fired every 30 seconds, to update the remaining time of live locations. */
    'live:tick': undefined;
  }
}
