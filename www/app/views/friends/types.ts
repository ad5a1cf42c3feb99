import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** Names in the phone book are titles of chats. */
    'contacts:changed': undefined;
  }
}
