import type { MediaSize, Message } from '#common/types';
import { opens } from '#kit/opens';

export interface ViewerItem extends MediaSize {
  /** "video", or anything else for a picture. */
  type?: string;
  url?: string;
  name?: string;
  mime?: string;
  /** The preview of a video. */
  poster?: string;
  /** The message of this item, when the items come from several. If it is deleted, the item disappears. */
  message?: Pick<Message, 'id' | 'chat_id'>;
}

const open = opens(async () => (await import('./viewer')).openViewer);

/** Shows pictures and videos over the whole window, beginning with `index`. */
export const openViewer = (items: readonly ViewerItem[], index = 0, message?: Message | null): void => void open(items, index, message);
