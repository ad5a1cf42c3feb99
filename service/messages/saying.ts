import { namesOf } from '#common/messages/kinds';
import type { StoredFile } from '#common/types';
import type { Body } from '../base/routes';
import type { Happenings, Service } from '../base/service';
import type { ChatRow, MemberRow } from '../chats/tables';
import { type Draft, post } from './posting';
import type { MessageRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A message is about to be sent: areas add what it brings along, or refuse. */
    sending: { chat: ChatRow; member: MemberRow; draft: Draft; body: Body };
    /**
     * Somebody is about to say something, in a new message or in one that is there. `text` is all that anybody can read in it.
     * Files, songs and channels come with `names` that their sender hasn't written: "photo.jpg" looks like a site and leads nowhere.
     */
    saying: { chat: ChatRow; member: MemberRow; topic_id?: number | null; text: string; names?: string; isNew: boolean };
  }
}

/** Fields in which nobody reads words. Whatever else a message carries is looked at. */
const TECHNICAL = new Set(
  'url photo preview avatar mime kind builtin scan virus warn status source mark game board gift bg target callback_data style color color2 effect'.split(
    ' ',
  ),
);

const textsIn = (value: unknown, field = ''): string[] => {
  if (typeof value === 'string') return TECHNICAL.has(field) ? [] : [value];
  if (Array.isArray(value)) return value.flatMap((one) => textsIn(one, field));
  return value && typeof value === 'object' ? Object.entries(value).flatMap(([key, one]) => textsIn(one, key)) : [];
};

type Said = Pick<Happenings['saying'], 'text' | 'names'>;

/** All that a message says, down to where its buttons lead. */
export function wordsIn({ type = 'text', text, media, reply_markup, forward_from }: Partial<Draft>): Said {
  const { name, ...more } = (media ?? {}) as StoredFile;
  const isFile = 'url' in more;
  const called = isFile ? namesOf({ type, media }) : [];
  const inMedia = textsIn(isFile ? more : media).filter((words) => !called.includes(words));
  const buttons = [reply_markup?.inline_keyboard, reply_markup?.keyboard].flatMap((rows) => rows?.flat() ?? []);
  const leads = buttons.flatMap((key) => [key.url, key.web_app?.url]);
  const join = (all: unknown[]) => all.filter((words) => typeof words === 'string' && words).join('\n');
  return { text: join([text, ...inMedia, ...textsIn(buttons), ...leads]), names: join([...called, forward_from?.name]) };
}

/** Has everybody look at a message who may refuse it. */
export function prepare(service: Service, place: { chat: ChatRow; member: MemberRow }, draft: Draft, body: Body = {}): void {
  service.events.tell('sending', { ...place, draft, body });
  service.events.tell('saying', { ...place, topic_id: draft.topic_id, ...wordsIn(draft), isNew: true });
}

/** Sends a message as its writer: whichever way it comes, what holds in the chat holds for it. */
export function say(service: Service, place: { chat: ChatRow; member: MemberRow }, draft: Draft, body?: Body): MessageRow {
  prepare(service, place, draft, body);
  return post(service, draft);
}
