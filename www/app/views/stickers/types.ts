import type {} from '#core/events';

declare module '#core/types' {
  interface ServerFrames {
    /** A community's own emoji are others than before. */
    'server:emoji': unknown;
    /** A pack of the service that the user has is another than before, or gone. */
    stickers_changed: unknown;
  }
}

declare module '#core/events' {
  interface Events {
    /** The user has added, removed or changed a pack of stickers. */
    'stickers:changed': undefined;
  }
}
