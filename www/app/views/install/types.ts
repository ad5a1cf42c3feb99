import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The browser allows the page to show its installation dialog. */
    'pwa:installable': undefined;
  }
}
