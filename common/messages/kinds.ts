import { quoted } from '../format';
import { coins } from '../money';
import { own } from '../own';
import type { MediaOf, Message, MessageType } from '../types';
import { filesOf } from './content';

interface Kind<T extends MessageType> {
  /** The message in a few words. The first one is its sign, which also stands before a caption. */
  label?(media: MediaOf[T]): string;
  /** The label says it all, whatever the text. */
  uncaptioned?: true;
  /** People look for it by what it is called, or asks. */
  named?: true;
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
  album: { label: () => '🖼 Альбом', edit: true },
  audio: { label: ({ title, name }) => `🎵 ${title ?? name ?? 'Аудио'}`, named: true },
  call: {},
  chat_sale: { label: ({ title, price }) => `👑 Продажа ${quoted(title ?? '')} · ${coins(price)}`, stays: true },
  checklist: { label: ({ title }) => `☑️ ${title ?? 'Чек-лист'}`, named: true, uncaptioned: true },
  contact: { label: ({ name }) => `👤 Контакт: ${name ?? ''}`, named: true },
  dice: { label: ({ emoji, value }) => `${emoji ?? '🎲'} ${value ?? ''}` },
  enc: { label: () => '🔒 Секретное сообщение', uncaptioned: true, stays: true },
  file: { label: ({ name }) => `📎 ${name ?? 'Файл'}`, named: true, edit: true, save: true },
  game: { label: ({ game, title }) => `🎮 ${own(GAMES, game) ?? title ?? 'Игра'}` },
  gif: { label: () => 'GIF', save: true },
  gift: { label: ({ emoji, name }) => `${emoji ?? '🎁'} Подарок ${quoted(name ?? '')}`, stays: true },
  giveaway: { label: ({ title }) => `🎁 Розыгрыш: ${title ?? ''}`, named: true, uncaptioned: true, stays: true },
  giveaway_result: { label: ({ title }) => `🏆 Итоги розыгрыша: ${title ?? ''}`, uncaptioned: true },
  image: { label: () => '🖼 Фото', edit: true, save: true },
  import_req: { label: ({ source }) => `📥 Перенос истории из ${source === 'telegram' ? 'Telegram' : 'WhatsApp'}`, stays: true },
  invoice: { label: ({ title }) => `🧾 Счёт: ${title ?? ''}`, named: true, stays: true },
  location: { label: ({ live }) => (live ? '📍 Трансляция геопозиции' : '📍 Геопозиция'), named: true },
  poll: { label: ({ question }) => `📊 ${question ?? 'Опрос'}`, named: true },
  sticker: { label: ({ emoji }) => `${emoji ?? ''} Стикер` },
  system: { stays: true },
  text: { edit: true },
  transfer: { label: ({ amount }) => `💸 Перевод ${coins(amount)}`, uncaptioned: true, stays: true },
  video: { label: () => '🎬 Видео', edit: true, save: true },
  videonote: { label: () => '⏺ Видеосообщение', save: true },
  voice: { label: () => '🎤 Голосовое сообщение', edit: true, save: true },
};

/** What was shared in a chat, by the lists in which it is found. */
export const SHARED: Record<'media' | 'files' | 'voice', MessageType[]> = {
  media: ['image', 'gif', 'video', 'album'],
  files: ['file', 'audio'],
  voice: ['voice', 'videonote'],
};

type Any = Pick<Message, 'type' | 'media' | 'price'>;

/** Services may know kinds that this client doesn't. */
const kindOf = (type: unknown): Kind<MessageType> => own(KINDS as Record<string, Kind<MessageType>>, type) ?? {};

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

const NAMES = ['description', 'name', 'performer', 'question', 'text', 'title'];

const namesIn = (media: object): string[] =>
  Object.entries(media).flatMap(([key, value]) => {
    if (typeof value === 'string') return NAMES.includes(key) ? value : [];
    return value && typeof value === 'object' ? namesIn(value) : [];
  });

/** What a message is called beside its text: its file, its question with the answers, its list. Nothing of what is to be bought first. */
export const namesOf = ({ type, media, price = 0 }: Any): string[] => (kindOf(type).named && media && !(price > 0) ? namesIn(media) : []);
