import { opener } from '#core/async';
import type { MediaSize, Message } from '#core/types';

export interface ViewerItem extends MediaSize {
  /** "video" is one; anything else is a picture. */
  type?: string;
  url?: string;
  name?: string;
  mime?: string;
  /** Stands for a video until it plays. */
  poster?: string;
}

const withViewer = opener(() => import('./viewer'));

/** Shows pictures and videos over the whole window, from the given one on. The message tells whose they are. */
export const openViewer = (items: readonly ViewerItem[], index = 0, message?: Message | null): void =>
  withViewer((part) => part.openViewer(items, index, message));
