import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** Private chats are titled with the contact's name. */
    'contacts:changed': undefined;
  }
}
