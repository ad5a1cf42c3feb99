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

/** Further words by which a message is found: its emoji, file names and the like. */
export const foundBy = (message: MessageRow): string | null =>
  [...emojiWords(message.text ?? ''), ...namesOf({ ...message, media: message.media ?? null })].join(' ') || null;

/**
 * A condition over the reader's `members` for chats that can be searched. Hidden chats are left out. So are locked ones, unless the
 * query has `locked`, which says that the code was entered.
 */
export const open = (query: URLSearchParams): Sql =>
  sql`(members.hidden IS NOT TRUE AND (members.locked IS NOT TRUE OR ${query.has('locked')}))`;

/** A message in the results of a search in several chats. */
export function foundFor(service: Service, message: MessageRow, reader: number): FoundMessage {
  const chat = service.db.get('chats', message.chat_id) as ChatRow;
  return {
    ...messageFor(service, message, reader),
    chat: { ...chatFaceFor(service, chat, reader), forum: chat.forum },
    topic: chat.forum ? topicName(chat, service.db.get('topics', message.topic_id) ?? chat.general ?? {}) : undefined,
  };
}
