/*
 * Turns the values that jsonValues reads out of an export into ExportedMessage records, chat after
 * chat. readTelegram decides from each value's path which chat it belongs to, fills that chat's
 * details and hands messages to messageOf, which leans on mediaOf, wordsOf and authorOf. Fields
 * arrive as unknown, so most pass through text, number or object, which replace a wrong type by an
 * empty value instead of throwing. The chat object is shared with the consumer and goes on
 * changing while its messages are yielded.
 */
import { quoted } from '#common/format';
import type { MessageType } from '#common/types';
import type { Clock } from './clock';
import type { ExportedMessage } from './draft';
import { type Found, jsonValues } from './json';

/** Reads the JSON export of the desktop application, with one chat or all of an account. */

type Json = Record<string, unknown>;

/**
 * The same object comes with each message of a chat, so details that stand after the messages in
 * the export appear on it later.
 */
export interface TelegramChat {
  index: number;
  name: string;
  /** "personal_chat", "saved_messages", or a kind of group. */
  type: string;
  /** The other person's id in a personal chat. */
  id?: number;
  /**
   * Messages yielded so far. Those that messageOf drops don't count.
   */
  count: number;
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '');
/**
 * Takes digits in a string too: "1700000000" gives 1700000000. A null becomes NaN first, because
 * Number(null) would pass as 0.
 */
const number = (value: unknown): number | undefined => (Number.isFinite(Number(value ?? Number.NaN)) ? Number(value) : undefined);
/**
 * Gives an empty object for null and plain values, so callers can destructure the result without a
 * check.
 */
const object = (value: unknown): Json => (value && typeof value === 'object' ? (value as Json) : {});

const MARKS: Record<string, string> = { bold: '**', italic: '__', strikethrough: '~~', spoiler: '||', code: '`' };

/** Converts the markup of a piece of text. Markup can't go beyond the end of a line here. */
function marked(part: unknown): string {
  if (typeof part === 'string') return part;
  // Parts of a text are either bare strings or objects with a type.
  const { type, text: words, href } = object(part);
  const plain = text(words);
  if (type === 'pre') return `\`\`\`\n${plain}\n\`\`\``;
  // A link with another scheme falls through to the end and keeps only its words, since MARKS has
  // no entry for it.
  if (type === 'text_link' && /^https?:/.test(text(href))) return `[${plain}](${href})`;
  // Each line of the quote gets its own "> ", and the added line break keeps the words after it
  // out of the quote.
  if (type === 'blockquote') return `${plain.replace(/^/gm, '> ')}\n`;
  // hasOwn keeps a type such as "constructor" from finding something inherited by the object.
  const mark = Object.hasOwn(MARKS, text(type)) ? MARKS[text(type)] : '';
  // Marks each line separately: bold "a\n\nb" becomes "**a**\n\n**b**". Lines of nothing but
  // spaces stay as they are, since marks around them would enclose no words.
  return mark ? plain.replace(/[^\n]+/g, (line) => (line.trim() ? mark + line + mark : line)) : plain;
}

const wordsOf = ({ text_entities: parts, text: words }: Json): string => {
  // An empty or absent list of entities gives way to the text field, which can itself be a string
  // or a list of parts.
  const whole = Array.isArray(parts) && parts.length ? parts : words;
  return Array.isArray(whole) ? whole.map(marked).join('') : text(whole);
};

const KINDS: Record<string, MessageType> = {
  animation: 'gif',
  audio_file: 'audio',
  sticker: 'sticker',
  video_file: 'video',
  video_message: 'videonote',
  voice_message: 'voice',
};

/** A path in brackets is a note: "(File not included…)". */
const pathOf = (path: unknown): string => (text(path).startsWith('(') ? '' : text(path));

function mediaOf(message: Json): Pick<ExportedMessage, 'type' | 'media' | 'file' | 'text'> {
  const { photo, file, media_type, contact_information: contact, location_information: place, poll } = message;
  // Sizes that the export lacks stay undefined, and photos and files share this object.
  const size = { w: number(message.width), h: number(message.height), duration: number(message.duration_seconds) };
  const words = wordsOf(message);
  // A photo whose path is only a note is still imported, with an empty file name and its caption.
  if (photo) return { type: 'image', file: pathOf(photo), media: size, text: words };
  if (file) {
    // A media_type that is absent or not in KINDS makes it an ordinary file.
    const type = Object.hasOwn(KINDS, text(media_type)) ? KINDS[text(media_type)] : 'file';
    const { title, performer, file_name: name, mime_type: mime, sticker_emoji: emoji } = message;
    return { type, file: pathOf(file), media: { ...size, title, performer, name, mime, emoji }, text: words };
  }
  if (contact) {
    const { first_name, last_name, phone_number: phone } = object(contact);
    return { type: 'contact', media: { name: [first_name, last_name].map(text).join(' ').trim() || 'Контакт', phone: text(phone) } };
  }
  if (place) {
    const [lat, lng] = [number(object(place).latitude), number(object(place).longitude)];
    // Coordinates that are absent or out of range, such as a latitude of 95, don't make a
    // location. The message then goes on to the cases below and usually ends as text.
    if (lat !== undefined && lng !== undefined && Math.abs(lat) <= 90 && Math.abs(lng) <= 180)
      return { type: 'location', media: { lat, lng, title: text(message.place_name) || undefined } };
  }
  if (poll) {
    const { question, answers } = object(poll);
    // A poll becomes plain text, one line per answer, such as "• Да — 3". An answer without a
    // number of voters shows 0.
    const options = (Array.isArray(answers) ? answers : [])
      .map(object)
      .map((answer) => `• ${text(answer.text)} — ${number(answer.voters) ?? 0}`);
    return { type: 'text', text: [`📊 **${text(question)}**`, ...options].join('\n') };
  }
  return { type: 'text', text: words };
}

const CALLS: Record<string, string> = { missed: 'missed', busy: 'busy' };

/**
 * Service actions that have a line of text here. messageOf drops other actions, except calls,
 * which it handles before looking here.
 */
const NOTES: Record<string, (message: Json, who: string) => string> = {
  create_group: ({ title }, who) => `${who} создал(а) группу ${quoted(text(title))}`,
  edit_group_title: ({ title }, who) => `${who} изменил(а) название на ${quoted(text(title))}`,
  invite_members: ({ members }, who) => `${who} добавил(а): ${namesIn(members)}`,
  join_group_by_link: (_, who) => `${who} вступил(а) в группу по ссылке`,
  remove_members: ({ members }, who) => `${who} удалил(а): ${namesIn(members)}`,
};

const namesIn = (members: unknown): string => (Array.isArray(members) ? members : []).map(text).filter(Boolean).join(', ');

const GONE = 'Удалённый аккаунт';
/**
 * Without an id the name stands in, as in "name Анна", so people without an id who share a name
 * count as one author.
 */
const authorOf = (key: unknown, name: unknown): ExportedMessage['author'] => ({
  key: text(key) || `name ${text(name)}`,
  name: text(name) || GONE,
});

/** Converts a message of the export. Undefined if it has nothing to import. */
function messageOf(message: Json, clock: Clock): ExportedMessage | undefined {
  const { date_unixtime: seconds, date, type, action, actor, actor_id } = message;
  // Unix seconds become milliseconds: 1700000000 gives 1700000000000. If they are absent or 0, the
  // written date is read as if it were UTC, by the added Z, and clock converts the result.
  const at = (number(seconds) ?? 0) * 1000 || clock(Date.parse(`${text(date)}Z`));
  const common = { at, id: number(message.id) };
  if (type === 'service') {
    if (action === 'phone_call') {
      const reason = text(message.discard_reason);
      // A call with another reason, or with none, counts as ended.
      const media = { status: Object.hasOwn(CALLS, reason) ? CALLS[reason] : 'ended', duration: number(message.duration_seconds) };
      return { ...common, type: 'call', author: authorOf(actor_id, actor), media };
    }
    const note = Object.hasOwn(NOTES, text(action)) && NOTES[text(action)](message, text(actor) || GONE);
    return note ? { ...common, type: 'system', text: note } : undefined;
  }
  const found = mediaOf(message);
  // Only messages of type text need words. A photo without a caption stays.
  if (found.type === 'text' && !found.text?.trim()) return undefined;
  // Keeps reactions with an emoji and drops other kinds. The people come from the recent list, so
  // "by" is empty when the export has no such list.
  const reactions = (Array.isArray(message.reactions) ? message.reactions : [])
    .map(object)
    .filter(({ type: kind, emoji }) => kind === 'emoji' && emoji)
    .map(({ emoji, recent }) => ({
      emoji: text(emoji),
      by: (Array.isArray(recent) ? recent : []).map((one) => text(object(one).from_id)).filter(Boolean),
    }));
  return {
    ...common,
    ...found,
    author: authorOf(message.from_id, message.from),
    edited: !!message.edited || undefined,
    forward: text(message.forwarded_from) || undefined,
    reply: number(message.reply_to_message_id),
    reactions: reactions.length ? reactions : undefined,
  };
}

const isMessage = (path: Found['path']): boolean => path.at(-2) === 'messages';

/** Returns the messages of all chats in order, each with what is known about its chat so far. */
export async function* readTelegram(
  source: AsyncIterable<Buffer>,
  clock: Clock,
): AsyncGenerator<{ chat: TelegramChat; message?: ExportedMessage; owner: string }> {
  let place = '';
  // Stays empty until the account's id is read, so messages that come before it carry an empty
  // owner.
  let owner = '';
  let chat: TelegramChat = { index: -1, name: '', type: '', count: 0 };
  for await (const found of jsonValues(source, isMessage)) {
    for (const { path, value } of found) {
      if (path.join('.') === 'personal_information.user_id') owner = `user${value}`;
      const message = isMessage(path);
      // Cuts a path down to its chat: "chats.list.0.messages.5" loses two parts and
      // "chats.list.0.name" loses one, and both give "chats.list.0".
      const within = path.slice(0, message ? -2 : -1);
      // A chat is the whole document, or part of a list of chats.
      if (within.length && !(within.at(-2) === 'list' && /chats$/.test(String(within[0])))) continue;
      const here = within.join('.');
      // The test of the index is for an export of one chat, whose path is empty like the initial
      // place. A new object, not a reset one, leaves the previous chat intact for whoever still
      // holds it.
      if (chat.index < 0 || here !== place) chat = { index: chat.index + 1, name: '', type: '', count: 0 };
      place = here;
      if (message) {
        const one = messageOf(object(value), clock);
        if (one) chat.count++;
        if (one) yield { chat, message: one, owner };
      } else if (path.at(-1) === 'name') chat.name = text(value) || GONE;
      else if (path.at(-1) === 'type') chat.type = text(value);
      else if (path.at(-1) === 'id') chat.id = number(value);
    }
  }
}
