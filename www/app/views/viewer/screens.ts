import { notYet } from '#core/notyet';
import type { Message, PictureMedia } from '#core/types';

export interface ViewerItem extends PictureMedia {
  type: 'image' | 'video';
  url: string;
}

export const openViewer = notYet<[items: ViewerItem[], index?: number, message?: Message | null]>('openViewer');
