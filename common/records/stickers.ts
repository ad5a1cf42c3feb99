import type {} from '../types';

declare module '../types' {
  interface ServerFrames {
    /** The emoji of a server have changed. */
    'server:emoji': unknown;
    /** A pack of the service that the user has was changed or deleted. */
    stickers_changed: unknown;
  }
}
