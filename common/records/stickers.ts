import type {} from '../types';

declare module '../types' {
  interface ServerFrames {
    /** A community's own emoji are others than before. */
    'server:emoji': unknown;
    /** A pack of the service that the user has is another than before, or gone. */
    stickers_changed: unknown;
  }
}
