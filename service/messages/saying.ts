import type { MediaOf, MessageType } from '#common/types';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import type { ChatRow, MemberRow } from '../chats/tables';
import { type Draft, post } from './posting';
import type { MessageRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A message is about to be sent: areas add what it brings along, or refuse. */
    sending: { chat: ChatRow; member: MemberRow; draft: Draft; body: Body };
    /** Somebody is about to say something, in a new message or in one that is there. `text` is all that anybody can read in it. */
    saying: { chat: ChatRow; member: MemberRow; topic_id?: number | null; text: string; isNew: boolean };
  }
}

/** Where words stand in messages besides their text. Names of files look like those of sites, and lead nowhere. */
const WORDS: { [T in MessageType]?: (media: MediaOf[T] & object) => unknown[] } = {
  checklist: ({ title, items = [] }) => [title, ...items.map(({ text }) => text)],
  contact: ({ name, phone }) => [name, phone],
  giveaway: ({ title }) => [title],
  invoice: ({ title, description }) => [title, description],
  location: ({ title }) => [title],
  poll: ({ question, options = [], explanation }) => [question, ...options.map(({ text }) => text), explanation],
};

/** All that a message says, down to where its buttons lead. */
export function wordsIn({
  type,
  text,
  media,
  reply_markup,
}: Partial<Pick<MessageRow, 'type' | 'text' | 'media' | 'reply_markup'>>): string {
  const inMedia = (type && media && (WORDS[type] as ((media: object) => unknown[]) | undefined)?.(media)) || [];
  const onButtons = reply_markup?.inline_keyboard?.flat().flatMap((key) => [key.text, key.url, key.web_app?.url]) ?? [];
  return [text, ...inMedia, ...onButtons].filter((words) => typeof words === 'string' && words).join('\n');
}

/** Has everybody look at a message who may refuse it. */
export function prepare(service: Service, place: { chat: ChatRow; member: MemberRow }, draft: Draft, body: Body = {}): void {
  service.events.tell('sending', { ...place, draft, body });
  service.events.tell('saying', { ...place, topic_id: draft.topic_id, text: wordsIn(draft), isNew: true });
}

/** Sends a message as its writer: whichever way it comes, what holds in the chat holds for it. */
export function say(service: Service, place: { chat: ChatRow; member: MemberRow }, draft: Draft, body?: Body): MessageRow {
  prepare(service, place, draft, body);
  return post(service, draft);
}
