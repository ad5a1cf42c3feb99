/*
 * Turns a message of any type into one line of text. States that hide or replace the content, such
 * as deleted or secret, are answered first, then calls, whose wording depends on who rang. The
 * remaining types take a label from a table, which a text of the message's own may partly replace.
 */
import { own } from './own';
import { plainText } from './plaintext';
import { state } from './state';
import type { Message, MessageMedia } from './types';

const GAMES: Record<string, string> = { ttt: 'Крестики-нолики', rps: 'Камень, ножницы, бумага' };

const LABELS: Record<string, (media: MessageMedia) => string> = {
  image: () => '🖼 Фото',
  video: () => '🎬 Видео',
  gif: () => 'GIF',
  sticker: (m) => `${m.emoji ?? ''} Стикер`,
  voice: () => '🎤 Голосовое сообщение',
  videonote: () => '⏺ Видеосообщение',
  file: (m) => `📎 ${m.name ?? 'Файл'}`,
  album: () => '🖼 Альбом',
  poll: (m) => `📊 ${m.question ?? 'Опрос'}`,
  location: (m) => (m.live ? '📍 Трансляция геопозиции' : '📍 Геопозиция'),
  contact: (m) => `👤 Контакт: ${m.name ?? ''}`,
  audio: (m) => `🎵 ${m.title ?? m.name ?? 'Аудио'}`,
  transfer: (m) => `💸 Перевод ${m.amount ?? ''}`,
  gift: (m) => `${m.emoji ?? '🎁'} Подарок «${m.name ?? ''}»`,
  invoice: (m) => `🧾 Счёт: ${m.title ?? ''}`,
  chat_sale: (m) => `👑 Продажа «${m.title ?? ''}» · ${m.price ?? 0} ₽`,
  import_req: (m) => `📥 Перенос истории из ${m.source === 'telegram' ? 'Telegram' : 'WhatsApp'}`,
  checklist: (m) => `☑️ ${m.title ?? 'Чек-лист'}`,
  dice: (m) => `${m.emoji ?? '🎲'} ${m.value ?? ''}`,
  game: (m) => `🎮 ${own(GAMES, m.game) ?? m.title ?? 'Игра'}`,
};

const CALLS: Record<string, [outgoing: string, incoming: string]> = {
  missed: ['Отменённый звонок', 'Пропущенный звонок'],
  cancelled: ['Отменённый звонок', 'Пропущенный звонок'],
  declined: ['Звонок отклонён', 'Отклонённый звонок'],
  busy: ['Линия занята', 'Линия занята'],
};

type Previewed = Partial<Pick<Message, 'type' | 'text' | 'media' | 'deleted' | 'price' | 'sender'>>;

/** How a call reads from the user's side. */
export function callLabel(message: Previewed): string {
  // A status outside the table, or none, reads as an ordinary call. A missed call is "Отменённый"
  // to the one who rang and "Пропущенный" to the other.
  const [outgoing, incoming] = own(CALLS, message.media?.status) ?? ['Исходящий звонок', 'Входящий звонок'];
  return message.sender?.id === state.me?.id ? outgoing : incoming;
}

/** A message in one line of plain text, as lists, quotes and notifications show it. */
export function previewText(message: Previewed | null | undefined): string {
  if (!message) return '';
  const media = message.media ?? {};
  const text = plainText(message.text);
  if (message.deleted) return 'Сообщение удалено';
  if (message.type === 'enc') return '🔒 Секретное сообщение';
  if (message.type === 'giveaway') return `🎁 Розыгрыш: ${media.title ?? ''}`;
  if (message.type === 'giveaway_result') return `🏆 Итоги розыгрыша: ${media.title ?? ''}`;
  // Both conditions count: a priced message that isn't locked goes on to its usual label.
  if ((message.price ?? 0) > 0 && media.locked) return `💎 Платная публикация${text && `: ${text}`}`;
  if (message.type === 'call') return `${media.video ? '📹' : '📞'} ${callLabel(message)}`;
  const label = own(LABELS, message.type)?.(media);
  // Types without a label, such as plain text, show their text alone.
  if (label === undefined) return text;
  // The text takes the place of all but the label's first word: a photo with the text "Дача" reads
  // "🖼 Дача", and a file loses its name. A checklist keeps its title.
  return text && message.type !== 'checklist' ? `${label.split(' ')[0]} ${text}` : label;
}
