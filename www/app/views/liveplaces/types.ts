import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** Time has gone on for the places that are being followed. */
    'live:tick': undefined;
  }
}
