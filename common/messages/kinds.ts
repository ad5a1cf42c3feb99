import { quoted } from '../format';
import { coins } from '../money';
import { own } from '../own';
import type { MediaOf, Message, MessageType } from '../types';
import { filesOf } from './content';

/** The names of the fields with texts, at any depth. */
type TextField<Media, Name = never> = Media extends string
  ? Name
  : Media extends readonly (infer One)[]
    ? TextField<One, Name>
    : Media extends object
      ? { [Field in keyof Media]-?: TextField<Media[Field], Field & string> }[keyof Media]
      : never;

/** The fields with a single text, number or boolean. */
type Plain<Media> = { [Field in keyof Media as NonNullable<Media[Field]> extends object ? never : Field]: Media[Field] };

interface Kind<T extends MessageType> {
  /** Media fields, at any depth, with words that people read: the search finds them, and filters check them. */
  words: readonly TextField<MediaOf[T]>[];
  /** A short description. It begins with an emoji, which also stands before a caption. Null: the text alone describes the message. */
  label: ((media: Plain<MediaOf[T]>) => string) | null;
  /** The label never shows a caption. */
  uncaptioned?: true;
  /** Its text can be edited. */
  edit?: true;
  /** Its file can be saved. */
  save?: true;
  /** It can't be forwarded. */
  stays?: true;
}

const GAMES: Record<string, string> = { ttt: 'Крестики-нолики', rps: 'Камень, ножницы, бумага' };

/** What can be done with each kind of message. */
const KINDS: { [T in MessageType]: Kind<T> } = {
  album: { words: [], label: () => '🖼 Альбом', edit: true },
  audio: { words: ['title', 'performer', 'name'], label: ({ title, name }) => `🎵 ${title ?? name ?? 'Аудио'}` },
  call: { words: [], label: null },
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
  system: { words: [], label: null, stays: true },
  text: { words: [], label: null, edit: true },
  transfer: { words: [], label: ({ amount }) => `💸 Перевод ${coins(amount)}`, uncaptioned: true, stays: true },
  video: { words: [], label: () => '🎬 Видео', edit: true, save: true },
  videonote: { words: [], label: () => '⏺ Видеосообщение', save: true },
  voice: { words: [], label: () => '🎤 Голосовое сообщение', edit: true, save: true },
};

/** The lists of shared media, with the kinds in each. */
export const SHARED: Record<'media' | 'files' | 'voice', MessageType[]> = {
  media: ['image', 'gif', 'video', 'album'],
  files: ['file', 'audio'],
  voice: ['voice', 'videonote'],
};

type Any = Pick<Message, 'type' | 'media' | 'price'>;

/** A newer service may send kinds that this client doesn't know. */
const kindOf = (type: unknown): Partial<Kind<MessageType>> => own(KINDS as Record<string, Kind<MessageType>>, type) ?? {};

export const canEdit = (message: Any): boolean => !!kindOf(message.type).edit && !filesOf(message).once;

export const canSave = (message: Any): boolean => !!kindOf(message.type).save && !!filesOf(message).url && !filesOf(message).once;

/** Paid posts and view-once media can't be forwarded either. */
export const canForward = (message: Any): boolean => !kindOf(message.type).stays && !((message.price ?? 0) > 0) && !filesOf(message).once;

/** A short description of a message, with its caption if there is one. Texts and unknown kinds are described by their text. */
export function labelOf({ type, media }: Partial<Any>, caption = ''): string {
  const { label, uncaptioned } = kindOf(type);
  // Labels only use simple values. Anything else in their place is damaged.
  const plain = Object.entries(media ?? {}).filter(([, value]) => typeof value !== 'object');
  const words = label?.(Object.fromEntries(plain));
  if (words === undefined) return caption;
  return caption && !uncaptioned ? `${words.split(' ')[0]} ${caption}` : words;
}

/** All texts in a record, at any depth, whose field `takes` accepts. Those of a list stand in the list's field. */
export function textsIn(value: unknown, takes: (field: string) => boolean, field = ''): string[] {
  if (typeof value === 'string') return takes(field) ? [value] : [];
  if (Array.isArray(value)) return value.flatMap((one) => textsIn(one, takes, field));
  return value && typeof value === 'object' ? Object.entries(value).flatMap(([key, one]) => textsIn(one, takes, key)) : [];
}

/** The words of a message besides its text, as a file name or a question with its answers. Empty for paid content. */
export function namesOf({ type, media, price = 0 }: Any): string[] {
  const fields: readonly string[] = kindOf(type).words ?? [];
  return price > 0 ? [] : textsIn(media, (field) => fields.includes(field));
}
