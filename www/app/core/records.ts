import type {
  ActiveCall,
  Chat,
  ChatMember,
  Face,
  Folder,
  InlineButton,
  Me,
  Message,
  Reaction,
  ReplyMarkup,
  ReplyRef,
  ServerFrames,
  User,
} from '#common/types';

/**
 * Checks records from the socket, from answers and from the cache. After a check, the fields named here have the type that
 * TypeScript promises: odd values are converted or removed. Fields that aren't named stay as they are. Only useless records,
 * such as a message without an id, are dropped.
 *
 * `in out` makes a check fail to compile when its field's type grows.
 */
export type Check<in out T> = (value: unknown) => T | undefined;

export const text: Check<string> = (value) => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined);
/** One of the words that a type names, or a newer one. Look it up in tables with `own`. */
export const word = <T extends string>(value: unknown): T | undefined => text(value) as T | undefined;
export const number: Check<number> = (value) => (typeof value === 'number' ? value : undefined);
export const flag: Check<boolean> = (value) => (typeof value === 'boolean' ? value : undefined);
/** A time in ms that `Date` can show. */
export const time: Check<number> = (value) => (Math.abs(number(value) ?? Number.NaN) <= 8.64e15 ? (value as number) : undefined);

export const list =
  <T>(check: Check<T>): Check<T[]> =>
  (value) => {
    if (!Array.isArray(value)) return undefined;
    return value.every((entry) => check(entry) === entry) ? value : value.map(check).filter((entry) => entry !== undefined);
  };

export const object = <T extends object>(value: unknown): T | undefined =>
  typeof value === 'object' && value && !Array.isArray(value) ? (value as T) : undefined;

export type Fields<T> = { [K in keyof T]?: Check<NonNullable<T[K]>> };

/** Repairs a record in place. Drops it when a field that it `needs` is missing. `otherwise` has defaults for missing fields. */
export function record<T extends object>(fields: Fields<T>, needs: (keyof T)[] = [], otherwise: Partial<T> = {}): Check<T> {
  const checks = Object.entries(fields) as [keyof T, Check<T[keyof T]>][];
  const defaults = Object.entries(otherwise) as [keyof T, T[keyof T]][];
  return (value) => {
    const given = object<T>(value);
    if (!given) return undefined;
    for (const [name, check] of checks) {
      const field = given[name];
      if (field === undefined || field === null) continue;
      const sound = check(field);
      if (sound === undefined) delete given[name];
      else if (sound !== field) given[name] = sound;
    }
    for (const [name, instead] of defaults) given[name] ??= instead;
    return needs.every((name) => given[name] !== undefined && given[name] !== null) ? given : undefined;
  };
}

/** The fields that avatars and names show. */
const FACE: Fields<Face> = {
  id: number,
  name: text,
  title: text,
  avatar: text,
  avatar_video: text,
  color: number,
  frame: text,
  emoji_status: text,
};
export const PERSON: Fields<User> = {
  ...(FACE as Fields<User>),
  username: text,
  online: flag,
  last_seen: time,
  bio: text,
};
export const checkUser = record<User>(PERSON, ['id'], { name: '' });
export const checkMember = record<ChatMember>({ ...(PERSON as Fields<ChatMember>), role: word, admin_title: text }, ['id'], { name: '' });

const answered = record<ReplyRef>({ id: number, sender_name: text, quote: text, type: word, text, media: object }, ['id']);

/** A quote of a deleted message only says that it was there. */
const reply: Check<ReplyRef> = (value) => {
  const ref = answered(value);
  return ref?.deleted ? { id: ref.id, sender_name: ref.sender_name, deleted: true } : ref;
};

const reactions = list(record<Reaction>({ emoji: text, users: list(number) }, ['emoji', 'users']));

const keys = list(list(record<InlineButton>({ text }, ['text'])));
const markup = record<ReplyMarkup>({ inline_keyboard: keys, keyboard: keys });

export const checkMessage = record<Message>(
  {
    id: number,
    chat_id: number,
    topic_id: number,
    type: word,
    text,
    media: object,
    sender: checkUser,
    created_at: time,
    edited_at: time,
    reactions,
    reply_to: reply,
    quote: text,
    price: number,
    reply_markup: markup,
    forward_from: record<NonNullable<Message['forward_from']>>({ id: number, name: text }, ['name']),
    via_bot: record<NonNullable<Message['via_bot']>>({ id: number, username: text }, ['username']),
  },
  ['id', 'chat_id'],
  { type: 'text', created_at: 0 },
);

export const checkCall = record<ActiveCall>({ mode: word, count: number, participants: list(checkUser), host: number }, [], {
  count: 0,
  participants: [],
});

const CHAT: Fields<Chat> = {
  ...(FACE as Fields<Chat>),
  type: word,
  username: text,
  description: text,
  peer: checkUser,
  members: list(checkMember),
  members_count: number,
  online_count: number,
  last_message: checkMessage,
  pinned_message: checkMessage,
  topic_pins: list(checkMessage),
  unread: number,
  mentions: number,
  last_read_id: number,
  peer_read_id: number,
  renumbered: number,
  muted_topics: list(number),
  cant_write: record<NonNullable<Chat['cant_write']>>({ why: text, until: number }, ['why']),
  pinned: (value) => flag(value) ?? number(value),
  active_call: checkCall,
};
export const checkChat = record<Chat>(CHAT, ['id', 'type'], { title: '' });
/** Some fields of a chat, or all. */
export const checkChatPart = record<Partial<Chat> & { id: number }>(CHAT, ['id']);

const FOLDER: Fields<Folder> = { id: text, name: text, chats: list(number), types: list<Folder['types'][number]>(word) };
const folders = list(record<Folder>(FOLDER, ['id', 'chats', 'types'], { name: '' }));
export const checkMe = record<Me>({ ...(PERSON as Fields<Me>), folders }, ['id'], { name: '' });

/** The sound records of a list, or none if the value isn't a list. */
export const checkAll = <T>(check: Check<T>, value: unknown): T[] => list(check)(value) ?? [];

export const all =
  <T>(check: Check<T>): Check<T[]> =>
  (value) =>
    checkAll(check, value);

type FrameChecks = { [T in keyof ServerFrames]?: Check<ServerFrames[T]> };

/** The checks of realtime frames that change `state`. */
export const frameChecks: FrameChecks = {
  message: checkMessage,
  message_edit: checkMessage,
  message_delete: record({ chat_id: number, id: number }, ['chat_id', 'id']),
  reactions: record({ chat_id: number, id: number, reactions }, ['chat_id', 'id', 'reactions']),
  read: record<ServerFrames['read']>({ chat_id: number, user_id: number, message_id: number, topic_id: number }, [
    'chat_id',
    'user_id',
    'message_id',
  ]),
  typing: record<ServerFrames['typing']>({ chat_id: number, user_id: number, name: text, kind: word }, ['chat_id', 'user_id']),
  presence: record<ServerFrames['presence']>({ user_id: number, online: flag, last_seen: time }, ['user_id']),
  chat: checkChatPart,
  'gcall:state': record<ServerFrames['gcall:state']>({ chat_id: number, state: checkCall }, ['chat_id'], { state: null }),
};
