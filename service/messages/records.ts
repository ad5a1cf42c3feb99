import { filesOf } from '#common/messages/content';
import { standsIn } from '#common/messages/letters';
import type { MediaOf, Message, MessageType, ReplyRef, User } from '#common/types';
import type { Service } from '../base/service';
import { readersOf } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { isOpen } from '../people/privacy';
import { faceOf } from '../people/records';
import { kindOf } from './kinds';
import type { MessageRow } from './tables';
import { isVisible } from './visible';

/** The record of a message for one reader, while areas complete it. */
export interface MessageView {
  record: Message;
  message: MessageRow;
  reader: number;
  /** Set by whoever adds something that other readers don't get. Otherwise one record is sent to all. */
  personal: boolean;
}

/** The media of a message for one reader, while areas change them. */
export interface MediaView extends Pick<MessageView, 'message' | 'reader' | 'personal'> {
  media: MessageRow['media'];
}

declare module '../base/service' {
  interface Happenings {
    /** For the media of a message, also where it is quoted: areas hide what this reader may not see. */
    'media view': MediaView;
    /** For the record of a message: areas add their fields. */
    'message record': MessageView;
  }
}

function mediaFor(service: Service, message: MessageRow, view: MessageView): MediaOf[MessageType] | undefined | null {
  const show = kindOf(service, message.type)?.show;
  const { reader } = view;
  const shown: MediaView = { message, reader, personal: !!show, media: show ? show(service, message, reader) : message.media };
  service.events.tell('media view', shown);
  if (shown.personal) view.personal = true;
  const { media } = shown;
  // Without `url`, nobody can save the address of a view-once file.
  return filesOf({ media }).once ? { ...media, url: undefined } : media;
}

/** The sender as the reader sees them. In channels, all readers see the same. */
function senderFor(service: Service, id: number | undefined | null, view: MessageView): User | null {
  const { db } = service;
  const sender = db.get('users', id);
  if (!sender) return null;
  if (db.get('chats', view.message.chat_id)?.type === 'channel') return faceOf(service, sender);
  // `messageForEach` already treats readers with a label for the sender apart. This is about the sender's picture.
  if (!isOpen(sender, 'avatar')) view.personal = true;
  return faceOf(service, sender, view.reader);
}

function replyFor(service: Service, reply: NonNullable<MessageRow['reply']>, view: MessageView): ReplyRef {
  const { db } = service;
  const { id, quote } = reply;
  const answered = db.get('messages', id);
  // A quote must not show what was deleted, edited out, or is closed to the reader.
  if (!answered || !isVisible(service, answered, db.get('members', answered.chat_id, view.reader)))
    return { id, sender_name: reply.sender_name, deleted: true };
  const { type, text, sender_id, edited_at, price } = answered;
  const sender = senderFor(service, sender_id, view);
  const said = sender?.name ?? reply.sender_name;
  // Readers of one topic may not see the other.
  if ((answered.topic_id ?? 0) !== (view.message.topic_id ?? 0)) view.personal = true;
  return {
    id,
    quote: quote && edited_at && !standsIn(quote, text) ? undefined : quote,
    // An imported name isn't verified, so a reply shows where it comes from.
    sender_name: answered.import_id && !view.message.import_id ? `${said} · импорт` : said,
    type,
    text,
    price,
    media: mediaFor(service, answered, view),
  };
}

function view(service: Service, message: MessageRow, reader: number): MessageView {
  const { db } = service;
  const { sender_id, reply, found_by: _, ...fields } = message;
  const chat = db.get('chats', message.chat_id) as ChatRow;
  const record: Message = { ...fields, reactions: message.reactions ?? [], sender: null };
  const made = { record, message, reader, personal: false };
  record.sender = senderFor(service, sender_id, made);
  record.media = mediaFor(service, message, made);
  if (reply) record.reply_to = replyFor(service, reply, made);
  if (chat.type === 'channel') record.views = viewsOf(service, message);
  else record.read = !!db.number`SELECT 1 FROM (${readersOf(chat, message)}) WHERE user_id IS NOT ${sender_id} LIMIT 1`;
  service.events.tell('message record', made);
  return made;
}

const viewsOf = ({ db }: Service, { chat_id, id, views = 0 }: MessageRow): number =>
  views + db.number`SELECT count(*) FROM members WHERE chat_id = ${chat_id} AND read >= ${id}`;

/** The record of a message for one reader. */
export const messageFor = (service: Service, message: MessageRow, reader: number): Message => view(service, message, reader).record;

/** Members who may not see a message that others see. */
const mayMiss = ({ db }: Service, { id, chat_id, created_at }: MessageRow): number[] => db.values`
  SELECT user_id FROM hidden WHERE message_id = ${id}
  UNION ALL SELECT user_id FROM members
  WHERE chat_id = ${chat_id} AND (cleared >= ${id} OR joined_at > ${created_at} AND (SELECT forum FROM chats WHERE id = ${chat_id}))`;

/** The record of a message for many readers, built once if all get the same. */
export function messageForEach(service: Service, message: MessageRow): (reader: number) => Message {
  const { db } = service;
  const answered = db.get('messages', message.reply?.id);
  const writers = [message.sender_id, answered?.sender_id];
  const namers = db.values<number>`SELECT owner_id FROM contacts WHERE user_id IN (SELECT value FROM json_each(${writers}))`;
  const apart = new Set([...namers, ...(answered ? mayMiss(service, answered) : [])]);
  let common: Message | undefined;
  return (reader) => {
    const isApart = apart.has(reader);
    if (common && !isApart) return common;
    const { record, personal } = view(service, message, reader);
    if (!personal && !isApart) common = record;
    return record;
  };
}
