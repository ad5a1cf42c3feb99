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

/** A message's record on its way to a reader. */
export interface MessageView {
  record: Message;
  message: MessageRow;
  reader: number;
  /** Whoever adds something that another reader wouldn't see sets this. Otherwise all get the same record. */
  personal: boolean;
}

/** What a message carries, on its way to a reader. */
export interface MediaView extends Pick<MessageView, 'message' | 'reader' | 'personal'> {
  media: MessageRow['media'];
}

declare module '../base/service' {
  interface Happenings {
    /** A message's media are shown, in its place or where it is quoted: areas hold back what isn't for this reader. */
    'media view': MediaView;
    /** A message's record is made: areas add their fields. */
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
  // The file of view-once media has no address that anybody could keep.
  return filesOf({ media }).once ? { ...media, url: undefined } : media;
}

/** Whoever wrote a message, as its reader knows them. A channel has one face for all. */
function senderFor(service: Service, id: number | undefined | null, view: MessageView): User | null {
  const { db } = service;
  const sender = db.get('users', id);
  if (!sender) return null;
  if (db.get('chats', view.message.chat_id)?.type === 'channel') return faceOf(service, sender);
  // Readers with a name of their own for the sender are known to `messageForEach`. Here it is about who may see the picture.
  if (!isOpen(sender, 'avatar')) view.personal = true;
  return faceOf(service, sender, view.reader);
}

function replyFor(service: Service, reply: NonNullable<MessageRow['reply']>, view: MessageView): ReplyRef {
  const { db } = service;
  const { id, quote } = reply;
  const answered = db.get('messages', id);
  // Nothing of a message stays readable in its quotes for whom it is deleted or closed, nor what an edit took out.
  if (!answered || !isVisible(service, answered, db.get('members', answered.chat_id, view.reader)))
    return { id, sender_name: reply.sender_name, deleted: true };
  const { type, text, sender_id, edited_at, price } = answered;
  const sender = senderFor(service, sender_id, view);
  const said = sender?.name ?? reply.sender_name;
  // Who sees the one topic may not see the other.
  if ((answered.topic_id ?? 0) !== (view.message.topic_id ?? 0)) view.personal = true;
  return {
    id,
    quote: quote && edited_at && !standsIn(quote, text) ? undefined : quote,
    // Who quotes an imported message doesn't quote its author, for all that anybody knows.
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

/** A message as one person sees it. */
export const messageFor = (service: Service, message: MessageRow, reader: number): Message => view(service, message, reader).record;

/** The members who may not see a message that others see. */
const mayMiss = ({ db }: Service, { id, chat_id, created_at }: MessageRow): number[] => db.values`
  SELECT user_id FROM hidden WHERE message_id = ${id}
  UNION ALL SELECT user_id FROM members
  WHERE chat_id = ${chat_id} AND (cleared >= ${id} OR joined_at > ${created_at} AND (SELECT forum FROM chats WHERE id = ${chat_id}))`;

/** A message for each of many people, made once when all see the same. */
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
