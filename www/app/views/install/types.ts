import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The browser offers to install the application. */
    'pwa:installable': undefined;
  }
}
