import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { sound, sql } from '../base/sql';
import { seeing, tellReaders } from '../chats/members';
import { ChatRights, topicOf } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { userByName } from '../people/names';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { mentionsOf } from './news';
import { messageForEach } from './records';
import type { MessageRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A message was added to a chat, by a user or by the service. `body` is that of the user's request. */
    posted: { chat: ChatRow; message: MessageRow; body?: Body };
    /** A new message has put a chat back into the lists of these users. */
    'chat back': { chat: ChatRow; users: number[] };
    /** The text of a message is new or was edited. */
    worded: MessageRow;
  }
}

export type Draft = Omit<MessageRow, 'id' | 'created_at'>;

/** Adds a message to a chat and sends it to all readers. It checks no rights: use `say` for what users write. */
export function post(service: Service, draft: Draft, body?: Body): MessageRow {
  const { db, events } = service;
  const chat = db.get('chats', draft.chat_id) as ChatRow;
  const message = db.add('messages', { ...draft, created_at: Date.now() });
  // This frame goes out before the message, so that clients have the chat already.
  events.tell('chat back', { chat, users: bringBack(service, message) });
  tellReaders(service, message, 'message', messageForEach(service, message));
  if (chat.type === 'group') tellMentioned(service, chat, message);
  events.tell('worded', message);
  events.tell('posted', { chat, message, body });
  return message;
}

/** Changes fields of a message's media, and sends the message again. */
export function changeMedia(service: Service, id: number | undefined, changes: Partial<Record<string, unknown>>): void {
  const message = service.db.get('messages', id);
  if (!message) return;
  const changed = service.db.change('messages', message, { media: { ...message.media, ...changes } });
  tellReaders(service, message, 'message_edit', messageForEach(service, changed));
}

/** Posts a service message, as "Аня вступила в группу". */
export const note = (service: Service, chat_id: number, text: string): MessageRow => post(service, { chat_id, type: 'system', text });

/** A Russian verb in the past tense: "создал", "создала", or "создал(а)" when the gender isn't known. */
export const verb = ({ gender }: UserRow, stem: string): string => stem + (gender === 'f' ? 'а' : gender === 'm' ? '' : '(а)');

/**
 * Puts a deleted chat back into the lists, and takes it out of the archive unless it is muted. Returns whose lists have changed.
 */
function bringBack({ db }: Service, { chat_id, topic_id, sender_id, type }: MessageRow): number[] {
  const stays = sql`(muted OR user_id IS ${sender_id} OR ${type === 'system' || !!topic_id})`;
  return db.values`
    UPDATE members SET away = NULL, archived = CASE WHEN ${stays} THEN archived END
    WHERE chat_id = ${chat_id} AND (away OR archived) AND (away OR ${stays} IS NOT TRUE)
    RETURNING user_id`;
}

const NAME = /(?:^|[\s(])@([a-z][a-z0-9_]{3,31})/gi;
const EVERYONE = /(?:^|[\s(])@(?:all|всех|все)(?![a-z0-9_а-яё])/i;

function tellMentioned(service: Service, chat: ChatRow, message: MessageRow): void {
  const { db, realtime } = service;
  const { id, title } = chat;
  const called = calledBy(service, chat, message);
  for (const user_id of called) db.add('mentions', { user_id, chat_id: id, message_id: message.id });
  const sender = called.length && db.get('users', message.sender_id);
  if (!sender) return;
  const { id: message_id, text = '' } = message;
  realtime.send(called, 'mention', (reader) => ({ chat_id: id, message_id, from: faceOf(service, sender, reader), text, title }));
  realtime.send(called, 'chat', (reader) => ({ id, mentions: mentionsOf(service, reader, id) }));
}

/** The members that a text mentions: by name, by role, or all. */
function calledBy(service: Service, chat: ChatRow, { topic_id, sender_id, text = '' }: MessageRow): number[] {
  const { db } = service;
  if (!text.includes('@')) return [];
  const rights = new ChatRights(service, chat);
  const sender = db.get('members', chat.id, sender_id);
  const everyone = EVERYONE.test(text) && rights.of(sender, topicOf(chat, { topic_id })).has('mention_all');
  const named = [...text.matchAll(NAME)].map(([, name]) => userByName(db, name)?.id ?? 0);
  const lower = text.toLowerCase();
  const roles = [...rights.roles.values()]
    .filter(({ name, mentionable }) => mentionable !== false && lower.includes(`@${name.toLowerCase()}`))
    .map(({ id }) => id);
  if (!everyone && !named.length && !roles.length) return [];
  const called = db.values<number>`
    SELECT user_id FROM members
    WHERE chat_id = ${chat.id} AND user_id IS NOT ${sender_id}
      AND (${everyone} OR user_id IN (SELECT value FROM json_each(${named}))
        OR EXISTS (SELECT 1 FROM json_each(${sound('role_ids')}) WHERE value IN (SELECT value FROM json_each(${roles}))))`;
  return seeing(service, chat.id, topic_id, called);
}
