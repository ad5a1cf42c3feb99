import type {} from '#common/types';
import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The user has blocked or unblocked somebody. */
    blocks: undefined;
  }
}
