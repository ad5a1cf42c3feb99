import type { Message, StoredFile } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { hasWrittenTo } from '../bots/audience';
import type { BotChat, BotMessage, BotPerson } from '../bots/updates';
import { ownChat } from '../chats/access';
import { peerOf, privateChat } from '../chats/members';
import type { ChatRow, MemberRow } from '../chats/tables';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { chatByName } from '../people/names';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { textOf } from './values';

/**
 * People, chats and messages in the form that bots know. A private chat has the id of the other person, a group or channel its own
 * id as a negative number.
 */

export function personOf(service: Service, user: UserRow): BotPerson {
  const { id, is_bot, name, username } = faceOf(service, user);
  const [first_name, ...others] = (name ?? '').split(' ');
  return { id, is_bot: !!is_bot, first_name, last_name: others.join(' ') || undefined, username: username ?? undefined };
}

export function chatOf(service: Service, chat: ChatRow, bot: UserRow): BotChat {
  const peer = service.db.get('users', peerOf(chat, bot.id));
  if (peer) {
    const { is_bot: _, ...person } = personOf(service, peer);
    return { ...person, type: 'private' };
  }
  const { id, type, title, username } = chat;
  return { id: -id, type: type === 'channel' ? 'channel' : 'group', title, username: username ?? undefined };
}

/** The chat in a call. The bot must be a member, and in a private chat the person must have written to it before. */
export function chatFrom(service: Service, bot: UserRow, value: unknown): { chat: ChatRow; member: MemberRow } {
  const { db } = service;
  const text = textOf(value).trim();
  if (text.startsWith('@'))
    return ownChat(service, chatByName(db, text)?.id ?? refuse(404, `Нет группы или канала ${text.slice(0, 40)}`), bot);
  const id = Number(text);
  if (!text || !Number.isSafeInteger(id)) refuse(400, 'chat_id: нужен номер чата или @имя');
  if (id < 0) {
    const found = ownChat(service, -id, bot);
    return found.chat.pair ? refuse(404, 'Чат не найден') : found;
  }
  if (!hasWrittenTo(service, bot, id)) refuse(403, 'Бот не может написать первым: человек ещё не начал с ним разговор');
  return ownChat(service, privateChat(service, id, bot.id).id, bot);
}

interface AnyFile extends StoredFile {
  w?: number;
  h?: number;
  duration?: number;
}

const fileOf = ({ url, name, size, mime, w, h, duration }: AnyFile) => ({
  file_id: url,
  file_name: name,
  file_size: size,
  mime_type: mime,
  width: w,
  height: h,
  duration,
});

/** The media of a message, under the names that bot libraries know. */
function mediaOf({ type, media }: Message): Record<string, unknown> {
  if (!media) return {};
  const file = media as AnyFile;
  switch (type) {
    case 'image':
      return { photo: [fileOf(file)] };
    case 'album':
      return { photo: ((media as { items?: AnyFile[] }).items ?? []).map(fileOf) };
    case 'gif':
      return { animation: fileOf(file) };
    case 'file':
      return { document: fileOf(file) };
    case 'videonote':
      return { video_note: fileOf(file) };
    case 'video':
    case 'audio':
    case 'voice':
    case 'sticker':
      return { [type]: { ...media, ...fileOf(file) } };
    case 'location': {
      const { lat: latitude, lng: longitude } = media as { lat?: number; lng?: number };
      return { location: { latitude, longitude } };
    }
    case 'contact': {
      const { user_id, name: first_name, phone: phone_number } = media as { user_id?: number; name?: string; phone?: string };
      return { contact: { user_id, first_name, phone_number } };
    }
    default:
      return { [type]: media };
  }
}

/** A message as a bot gets it, without what it may not see. */
export function messageOf(service: Service, message: MessageRow, bot: UserRow): BotMessage {
  const { db } = service;
  const record = messageFor(service, message, bot.id);
  const chat = db.get('chats', message.chat_id) as ChatRow;
  const writer = db.get('users', message.sender_id);
  const answered = db.get('messages', message.reply?.id);
  return {
    message_id: message.id,
    message_thread_id: message.topic_id ?? undefined,
    chat: chatOf(service, chat, bot),
    from: writer && chat.type !== 'channel' ? personOf(service, writer) : undefined,
    date: Math.floor(message.created_at / 1000),
    ...(record.text && { [message.type === 'text' ? 'text' : 'caption']: record.text }),
    ...mediaOf(record),
    // One reply deep: the quoted message comes without the one that it replies to.
    reply_to_message: answered && messageOf(service, { ...answered, reply: undefined }, bot),
  };
}
