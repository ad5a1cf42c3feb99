import type { MediaSize, Message } from '#common/types';
import { opens } from '#kit/opens';

export interface ViewerItem extends MediaSize {
  /** "video" is one; anything else is a picture. */
  type?: string;
  url?: string;
  name?: string;
  mime?: string;
  /** Stands for a video until it plays. */
  poster?: string;
  /** To which it belongs, where the items are of several. Once that is deleted, it isn't shown any longer. */
  message?: Pick<Message, 'id' | 'chat_id'>;
}

const open = opens(async () => (await import('./viewer')).openViewer);

/** Shows pictures and videos over the whole window, from the given one on. The message tells whose they are. */
export const openViewer = (items: readonly ViewerItem[], index = 0, message?: Message | null): void => void open(items, index, message);
