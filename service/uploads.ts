import type { MessageMedia, MessageType } from '../www/app/core/types';
import type { Service } from './service';

export function checkMedia(_service: Service, type: MessageType, media: MessageMedia | undefined): MessageMedia | undefined {
  return type === 'text' ? undefined : media;
}
