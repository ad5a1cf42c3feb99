import { notYet } from '#core/notyet';
import type { Message, MessageMedia } from '#core/types';

export interface ViewerItem extends MessageMedia {
  type: 'image' | 'video';
  url: string;
}

export const openViewer = notYet<[items: ViewerItem[], index?: number, message?: Message | null]>('openViewer');
