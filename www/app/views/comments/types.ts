import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** A comment that wasn't taken is begun again, in the thread of this path. */
    'comment:back': string;
  }
}
