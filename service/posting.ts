import { type ChatRow, type MessageRow, pair, type UserRow } from './data';
import { chatFor, messageOf } from './records';
import type { Service } from './service';

type Draft = Omit<MessageRow, 'id' | 'created_at'>;

/** Who bots are told to: set by the area that runs them. */
export type Reader = (chat: ChatRow, message: MessageRow) => void;
const readers = new WeakMap<Service, Reader[]>();

/** Runs after every message that somebody posts. */
export function onPost(service: Service, reader: Reader): void {
  readers.set(service, [...(readers.get(service) ?? []), reader]);
}

/** Puts a message into a chat, whoever writes it, and tells everybody there. Whether they may is the caller's question. */
export function post(service: Service, draft: Draft): MessageRow {
  const { data, realtime } = service;
  const chat = data.chats.get(draft.chat_id) as ChatRow;
  const message = data.messages.put({ ...draft, id: data.store.next('messages'), created_at: Date.now() });
  const members = [...data.membersOf(chat.id).values()];
  const named = chat.type === 'group' ? mentioned(service, message, chat) : null;

  for (const member of members) {
    const own = member.user_id === message.sender_id;
    const back = member.away || (member.archived && !member.muted && !own && message.type !== 'system');
    const calls = !own && named?.has(member.user_id);
    if (!back && !calls) continue;
    data.members.change(member, {
      ...(back && { away: false, archived: false }),
      ...(calls && { mentions: [...(member.mentions ?? []), message.id] }),
    });
    // Ahead of the message: the list then has the chat that it belongs to.
    realtime.send([member.user_id], 'chat', chatFor(service, chat, member.user_id));
  }
  realtime.send(
    members.map((member) => member.user_id),
    'message',
    messageOf(service, message),
  );
  for (const reader of readers.get(service) ?? []) reader(chat, message);
  return message;
}

/** A line that tells what happened in a chat. */
export const note = (service: Service, chat_id: number, text: string): MessageRow => post(service, { chat_id, type: 'system', text });

/** "создал" or "создала": the verb in the form that fits. */
export const verb = ({ gender }: UserRow, stem: string): string => stem + (gender === 'f' ? 'а' : gender === 'm' ? '' : '(а)');

const NAME = /(?:^|[\s(])@([a-z][a-z0-9_]{3,31})/gi;
const EVERYONE = /(?:^|[\s(])@(?:all|всех|все)(?![a-z0-9_а-яё])/i;

function mentioned({ data }: Service, { text = '' }: MessageRow, chat: ChatRow): Set<number> {
  if (!text.includes('@')) return new Set();
  if (EVERYONE.test(text)) return new Set(data.membersOf(chat.id).keys());
  const users = [...text.matchAll(NAME)].map(([, name]) => data.userByName(name)?.id ?? 0);
  return new Set(users.filter((id) => data.members.get(pair(chat.id, id))));
}
