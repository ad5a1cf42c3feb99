import { namesOf } from '#common/messages/kinds';
import type { FoundMessage } from '#common/types';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { emojiWords } from '../base/words';
import { chatFaceFor } from '../chatlist/records';
import { topicName } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';

/** By what a message is found, besides the words of its text. */
export const foundBy = (message: MessageRow): string | null =>
  [...emojiWords(message.text ?? ''), ...namesOf({ ...message, media: message.media ?? null })].join(' ') || null;

/**
 * Leaves out the reader's `members` of chats in which nothing is found: the hidden ones, and those behind a code until the
 * device says, by `locked`, that it was given.
 */
export const open = (query: URLSearchParams): Sql =>
  sql`(members.hidden IS NOT TRUE AND (members.locked IS NOT TRUE OR ${query.has('locked')}))`;

/** A message as a search among many chats shows it. */
export function foundFor(service: Service, message: MessageRow, reader: number): FoundMessage {
  const chat = service.db.get('chats', message.chat_id) as ChatRow;
  return {
    ...messageFor(service, message, reader),
    chat: { ...chatFaceFor(service, chat, reader), forum: chat.forum },
    topic: chat.forum ? topicName(chat, service.db.get('topics', message.topic_id) ?? chat.general ?? {}) : undefined,
  };
}
