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

/** How a call reads from one person's side. */
export function callLabel({ media, sender }: Pick<Previewed, 'media' | 'sender'>, reader: number | undefined): string {
  const [outgoing, incoming] = own(CALLS, (media as CallMedia | null)?.status) ?? ['Исходящий звонок', 'Входящий звонок'];
  return sender?.id === reader ? outgoing : incoming;
}

/** A message in one line of plain text, as lists, quotes and notifications show it to one person. */
export function previewText(message: Previewed | null | undefined, reader: number | undefined): string {
  if (!message) return '';
  const { type, media, price = 0 } = message;
  const text = plainText(message.text);
  if (message.deleted) return 'Сообщение удалено';
  if (type === 'call') return `${(media as CallMedia | null)?.video ? '📹' : '📞'} ${callLabel(message, reader)}`;
  if (price > 0 && media && 'locked' in media && media.locked) return `💎 Платная публикация${text && `: ${text}`}`;
  return labelOf(message, text);
}

/** What may be known of news from a protected chat: neither its name nor a word. Of others, nothing is hidden. */
export const maskOf = ({ locked, hidden }: Pick<Chat, 'locked' | 'hidden'>): { title: string; text: string } | null =>
  locked || hidden ? { title: 'Vantiro', text: '🔒 Новое сообщение' } : null;
