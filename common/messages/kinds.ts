import { quoted } from '../format';
import { coins } from '../money';
import { own } from '../own';
import type { MediaOf, Message, MessageType } from '../types';
import { filesOf } from './content';

interface Kind<T extends MessageType> {
  /** The fields, however deep, by which people look for it besides its text: what it is called, or asks. */
  words: readonly string[];
  /** The message in a few words. The first one is its sign, which also stands before a caption. */
  label?(media: MediaOf[T]): string;
  /** The label says it all, whatever the text. */
  uncaptioned?: true;
  /** Its words can be changed later. */
  edit?: true;
  /** Its file can be kept. */
  save?: true;
  /** It belongs to its chat and can't be forwarded. */
  stays?: true;
}

const GAMES: Record<string, string> = { ttt: 'Крестики-нолики', rps: 'Камень, ножницы, бумага' };

/** What can be done with each kind of message, in the client and in the service alike. */
const KINDS: { [T in MessageType]: Kind<T> } = {
  album: { words: [], label: () => '🖼 Альбом', edit: true },
  audio: { words: ['title', 'performer', 'name'], label: ({ title, name }) => `🎵 ${title ?? name ?? 'Аудио'}` },
  call: { words: [] },
  chat_sale: { words: [], label: ({ title, price }) => `👑 Продажа ${quoted(title ?? '')} · ${coins(price)}`, stays: true },
  checklist: { words: ['title', 'text'], label: ({ title }) => `☑️ ${title ?? 'Чек-лист'}`, uncaptioned: true },
  contact: { words: ['name'], label: ({ name }) => `👤 Контакт: ${name ?? ''}` },
  dice: { words: [], label: ({ emoji, value }) => `${emoji ?? '🎲'} ${value ?? ''}` },
  enc: { words: [], label: () => '🔒 Секретное сообщение', uncaptioned: true, stays: true },
  file: { words: ['name'], label: ({ name }) => `📎 ${name ?? 'Файл'}`, edit: true, save: true },
  game: { words: [], label: ({ game, title }) => `🎮 ${own(GAMES, game) ?? title ?? 'Игра'}` },
  gif: { words: [], label: () => 'GIF', save: true },
  gift: { words: [], label: ({ emoji, name }) => `${emoji ?? '🎁'} Подарок ${quoted(name ?? '')}`, stays: true },
  giveaway: { words: ['title', 'name'], label: ({ title }) => `🎁 Розыгрыш: ${title ?? ''}`, uncaptioned: true, stays: true },
  giveaway_result: { words: [], label: ({ title }) => `🏆 Итоги розыгрыша: ${title ?? ''}`, uncaptioned: true },
  image: { words: [], label: () => '🖼 Фото', edit: true, save: true },
  import_req: { words: [], label: ({ source }) => `📥 Перенос истории из ${source === 'telegram' ? 'Telegram' : 'WhatsApp'}`, stays: true },
  invoice: { words: ['title', 'description'], label: ({ title }) => `🧾 Счёт: ${title ?? ''}`, stays: true },
  location: { words: ['title'], label: ({ live }) => (live ? '📍 Трансляция геопозиции' : '📍 Геопозиция') },
  poll: { words: ['question', 'text'], label: ({ question }) => `📊 ${question ?? 'Опрос'}` },
  sticker: { words: [], label: ({ emoji }) => `${emoji ?? ''} Стикер` },
  system: { words: [], stays: true },
  text: { words: [], edit: true },
  transfer: { words: [], label: ({ amount }) => `💸 Перевод ${coins(amount)}`, uncaptioned: true, stays: true },
  video: { words: [], label: () => '🎬 Видео', edit: true, save: true },
  videonote: { words: [], label: () => '⏺ Видеосообщение', save: true },
  voice: { words: [], label: () => '🎤 Голосовое сообщение', edit: true, save: true },
};

/** What was shared in a chat, by the lists in which it is found. */
export const SHARED: Record<'media' | 'files' | 'voice', MessageType[]> = {
  media: ['image', 'gif', 'video', 'album'],
  files: ['file', 'audio'],
  voice: ['voice', 'videonote'],
};

type Any = Pick<Message, 'type' | 'media' | 'price'>;

/** Services may know kinds that this client doesn't. */
const kindOf = (type: unknown): Partial<Kind<MessageType>> => own(KINDS as Record<string, Kind<MessageType>>, type) ?? {};

export const canEdit = (message: Any): boolean => !!kindOf(message.type).edit && !filesOf(message).once;

export const canSave = (message: Any): boolean => !!kindOf(message.type).save && !!filesOf(message).url && !filesOf(message).once;

/** Paid posts and what may be seen only once stay where they are, too. */
export const canForward = (message: Any): boolean => !kindOf(message.type).stays && !((message.price ?? 0) > 0) && !filesOf(message).once;

/** What a message is in a few words, with or without a caption. Texts, and kinds that aren't known, are what they say. */
export function labelOf({ type, media }: Partial<Any>, caption = ''): string {
  const { label, uncaptioned } = kindOf(type);
  // A label is made of words and numbers. What else stands in their place is odd.
  const plain = Object.entries(media ?? {}).filter(([, value]) => typeof value !== 'object');
  const words = label?.(Object.fromEntries(plain));
  if (words === undefined) return caption;
  return caption && !uncaptioned ? `${words.split(' ')[0]} ${caption}` : words;
}

const wordsAt = (media: object, fields: readonly string[]): string[] =>
  Object.entries(media).flatMap(([key, value]) => {
    if (typeof value === 'string') return fields.includes(key) ? value : [];
    return value && typeof value === 'object' ? wordsAt(value, fields) : [];
  });

/** What a message is called beside its text: its file, its question with the answers, its list. Nothing of what is to be bought first. */
export const namesOf = ({ type, media, price = 0 }: Any): string[] =>
  media && !(price > 0) ? wordsAt(media, kindOf(type).words ?? []) : [];
