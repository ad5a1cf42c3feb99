import type { Service } from '../base/service';
import { sql } from '../base/sql';
import { tellChat } from '../chats/members';
import { chatFor, mentionsOf } from '../chats/records';
import type { ChatRow } from '../chats/tables';
import { userByName } from '../people/names';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { messageForEach } from './records';
import type { MessageRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A message was posted, whoever wrote it. */
    posted: { chat: ChatRow; message: MessageRow };
    /** The words of a message are new, or others than before. */
    worded: MessageRow;
  }
}

export type Draft = Omit<MessageRow, 'id' | 'created_at'>;

/** Puts a message into a chat, whoever writes it, and tells everybody there. Whether they may is the caller's question. */
export function post(service: Service, draft: Draft): MessageRow {
  const { db, events, realtime } = service;
  const chat = db.get('chats', draft.chat_id) as ChatRow;
  const message = db.add('messages', { ...draft, created_at: Date.now() });
  // Ahead of the message: the list then has the chat that it belongs to.
  for (const id of bringBack(service, message)) if (realtime.online(id)) realtime.send([id], 'chat', chatFor(service, chat, id));
  tellChat(service, chat.id, 'message', messageForEach(service, message));
  if (chat.type === 'group') tellMentioned(service, chat, message);
  events.tell('worded', message);
  events.tell('posted', { chat, message });
  return message;
}

/** Changes some of what a message carries, and tells everybody who has it. */
export function changeMedia(service: Service, id: number | undefined, changes: Partial<Record<string, unknown>>): void {
  const message = service.db.get('messages', id);
  if (!message) return;
  const changed = service.db.change('messages', message, { media: { ...message.media, ...changes } });
  tellChat(service, message.chat_id, 'message_edit', messageForEach(service, changed));
}

/** A line that tells what happened in a chat. */
export const note = (service: Service, chat_id: number, text: string): MessageRow => post(service, { chat_id, type: 'system', text });

/** "создал", "создала", or both when it isn't known which fits. */
export const verb = ({ gender }: UserRow, stem: string): string => stem + (gender === 'f' ? 'а' : gender === 'm' ? '' : '(а)');

/** A new message brings a deleted chat back into the list, and an archived one out of the archive unless it is muted. */
function bringBack({ db }: Service, { chat_id, sender_id, type }: MessageRow): number[] {
  const stays = sql`(muted OR user_id IS ${sender_id} OR ${type === 'system'})`;
  return db.values`
    UPDATE members SET away = NULL, archived = CASE WHEN ${stays} THEN archived END
    WHERE chat_id = ${chat_id} AND (away OR archived) AND (away OR ${stays} IS NOT TRUE)
    RETURNING user_id`;
}

const NAME = /(?:^|[\s(])@([a-z][a-z0-9_]{3,31})/gi;
const EVERYONE = /(?:^|[\s(])@(?:all|всех|все)(?![a-z0-9_а-яё])/i;

function tellMentioned(service: Service, { id, title }: ChatRow, message: MessageRow): void {
  const { db, realtime } = service;
  const called = mention(service, message);
  const sender = called.length && db.get('users', message.sender_id);
  if (!sender) return;
  const { id: message_id, text = '' } = message;
  realtime.send(called, 'mention', (reader) => ({ chat_id: id, message_id, from: faceOf(service, sender, reader), text, title }));
  // Clients count along, but not while nobody looks at them.
  realtime.send(called, 'chat', (reader) => ({ id, mentions: mentionsOf(service, reader, id) }));
}

/** Notes for the members whom a text calls by name that it did, and gives them. */
function mention({ db }: Service, { id, chat_id, sender_id, text = '' }: MessageRow): number[] {
  const everyone = EVERYONE.test(text);
  const named = everyone ? [] : [...text.matchAll(NAME)].map(([, name]) => userByName(db, name)?.id ?? 0);
  if (!everyone && !named.length) return [];
  return db.values`
    INSERT INTO mentions (user_id, chat_id, message_id)
    SELECT user_id, chat_id, ${id} FROM members
    WHERE chat_id = ${chat_id} AND user_id IS NOT ${sender_id} AND (${everyone} OR user_id IN (SELECT value FROM json_each(${named})))
    RETURNING user_id`;
}
