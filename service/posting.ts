import type { ChatRow, MessageRow, UserRow } from './data';
import { chatFor, messageOf } from './records';
import type { Service } from './service';

type Draft = Omit<MessageRow, 'id' | 'created_at'>;

/** Puts a message into a chat, whoever writes it, and tells everybody there. Whether they may is the caller's question. */
export function post(service: Service, draft: Draft): MessageRow {
  const { data, realtime } = service;
  const chat = data.chats.get(draft.chat_id) as ChatRow;
  const message = data.messages.put({ ...draft, id: data.store.next('messages'), created_at: Date.now() });
  const members = [...data.membersOf(chat.id).values()];
  const named = chat.type === 'group' ? mentioned(service, message) : null;

  const changed: number[] = [];
  for (const member of members) {
    const own = member.user_id === message.sender_id;
    const returns = member.archived && !member.muted && !own && message.type !== 'system';
    const called = !own && named?.has(member.user_id);
    if (!member.away && !returns && !called) continue;
    data.members.change(member, {
      away: false,
      archived: member.archived && !returns,
      mentions: called ? [...(member.mentions ?? []), message.id] : member.mentions,
    });
    changed.push(member.user_id);
  }
  // Ahead of the message: the list then has the chat that it belongs to.
  for (const id of changed) if (realtime.online(id)) realtime.send([id], 'chat', chatFor(service, chat, id));
  const everybody = members.map((member) => member.user_id);
  realtime.send(everybody, 'message', messageOf(service, message));
  for (const read of service.readers) read(chat, message);
  return message;
}

/** A line that tells what happened in a chat. */
export const note = (service: Service, chat_id: number, text: string): MessageRow => post(service, { chat_id, type: 'system', text });

/** "создал", "создала", or both when it isn't known which fits. */
export const verb = ({ gender }: UserRow, stem: string): string => stem + (gender === 'f' ? 'а' : gender === 'm' ? '' : '(а)');

const NAME = /(?:^|[\s(])@([a-z][a-z0-9_]{3,31})/gi;
const EVERYONE = /(?:^|[\s(])@(?:all|всех|все)(?![a-z0-9_а-яё])/i;

/** The members whom a text calls by name. */
function mentioned({ data }: Service, { chat_id, text = '' }: MessageRow): Set<number> {
  if (EVERYONE.test(text)) return new Set(data.membersOf(chat_id).keys());
  const users = [...text.matchAll(NAME)].map(([, name]) => data.userByName(name)?.id ?? 0);
  return new Set(users.filter((id) => data.member(chat_id, id)));
}
