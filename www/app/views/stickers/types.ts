import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The user has added, removed or changed a pack of stickers. */
    'stickers:changed': undefined;
  }
}
