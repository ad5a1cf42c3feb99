import type {} from '#common/types';
import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** Somebody was blocked or is free again. */
    blocks: undefined;
  }
}
