import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** A draft that wasn't written in this chat's own field. */
    'draft:stored': number;
    /** A note went into another folder. */
    'saved:refresh': undefined;
  }
}
