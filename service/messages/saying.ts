import { namesOf, textsIn } from '#common/messages/kinds';
import type { StoredFile } from '#common/types';
import type { Body } from '../base/routes';
import type { Happenings, Service } from '../base/service';
import type { ChatRow, MemberRow } from '../chats/tables';
import { type Draft, post } from './posting';
import type { MessageRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A message is about to be sent. Areas add their fields, or refuse. */
    sending: { chat: ChatRow; member: MemberRow; draft: Draft; body: Body };
    /**
     * Somebody posts or edits a message. Areas check its words and may refuse. `text` is all that readers can see. `names` are
     * those of files, songs and channels: "photo.jpg" looks like a link and isn't one.
     */
    saying: { chat: ChatRow; member: MemberRow; topic_id?: number | null; text: string; names?: string; isNew: boolean };
  }
}

/** Fields without readable words, unless a kind of message names them among its `words`. All others are checked. */
const TECHNICAL = new Set(
  'url photo preview avatar mime kind builtin scan virus warn status source mark game board gift bg target callback_data style color color2 effect'.split(
    ' ',
  ),
);

const isRead = (field: string): boolean => !TECHNICAL.has(field);

type Said = Pick<Happenings['saying'], 'text' | 'names'>;

/** All words of a message, including the links of its buttons. */
export function wordsIn({ type = 'text', text, media, reply_markup, forward_from }: Partial<Draft>): Said {
  const { name, ...more } = (media ?? {}) as StoredFile;
  const isFile = 'url' in more;
  const named = namesOf({ type, media });
  const others = textsIn(isFile ? more : media, isRead).filter((words) => !named.includes(words));
  const buttons = [reply_markup?.inline_keyboard, reply_markup?.keyboard].flatMap((rows) => rows?.flat() ?? []);
  const leads = buttons.flatMap((key) => [key.url, key.web_app?.url]);
  const join = (all: unknown[]) => all.filter((words) => typeof words === 'string' && words).join('\n');
  return {
    text: join([text, ...(isFile ? [] : named), ...others, ...textsIn(buttons, isRead), ...leads]),
    names: join([...(isFile ? named : []), forward_from?.name]),
  };
}

/** Lets all areas check and complete a message before it is sent. */
export function prepare(service: Service, place: { chat: ChatRow; member: MemberRow }, draft: Draft, body: Body = {}): void {
  service.events.tell('sending', { ...place, draft, body });
  service.events.tell('saying', { ...place, topic_id: draft.topic_id, ...wordsIn(draft), isNew: true });
}

/** Sends a message on behalf of a member. All ways of sending come here, so that the chat's rules always apply. */
export function say(service: Service, place: { chat: ChatRow; member: MemberRow }, draft: Draft, body?: Body): MessageRow {
  prepare(service, place, draft, body);
  return post(service, draft, body);
}
