import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** A comment was refused and is back in the text field of this thread (its path). */
    'comment:back': string;
  }
}
