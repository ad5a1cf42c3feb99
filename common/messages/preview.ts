import { own } from '../own';
import type { CallMedia, Chat, Message } from '../types';
import { labelOf } from './kinds';
import { plainText } from './plaintext';

const CALLS: Record<string, [outgoing: string, incoming: string]> = {
  missed: ['Отменённый звонок', 'Пропущенный звонок'],
  cancelled: ['Отменённый звонок', 'Пропущенный звонок'],
  declined: ['Звонок отклонён', 'Отклонённый звонок'],
  busy: ['Линия занята', 'Пропущенный звонок'],
};

export type Previewed = Partial<Pick<Message, 'type' | 'text' | 'media' | 'deleted' | 'price' | 'sender'>>;

/** The label of a call, as the reader made or got it. */
export function callLabel({ media, sender }: Pick<Previewed, 'media' | 'sender'>, reader: number | undefined): string {
  const [outgoing, incoming] = own(CALLS, (media as CallMedia | null)?.status) ?? ['Исходящий звонок', 'Входящий звонок'];
  return sender?.id === reader ? outgoing : incoming;
}

/** A message as one line of plain text, for lists, quotes and notifications. */
export function previewText(message: Previewed | null | undefined, reader: number | undefined): string {
  if (!message) return '';
  const { type, media, price = 0 } = message;
  const text = plainText(message.text);
  if (message.deleted) return 'Сообщение удалено';
  if (type === 'call') return `${(media as CallMedia | null)?.video ? '📹' : '📞'} ${callLabel(message, reader)}`;
  if (price > 0 && media && 'locked' in media && media.locked) return `💎 Платная публикация${text && `: ${text}`}`;
  return labelOf(message, text);
}

/** Title and text of notifications from a locked or hidden chat, which must reveal nothing. Null for other chats. */
export const maskOf = ({ locked, hidden }: Pick<Chat, 'locked' | 'hidden'>): { title: string; text: string } | null =>
  locked || hidden ? { title: 'Vantiro', text: '🔒 Новое сообщение' } : null;
