import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The user's sticker packs have changed. */
    'stickers:changed': undefined;
  }
}
