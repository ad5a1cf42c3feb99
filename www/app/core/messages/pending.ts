import { filesOf } from '#common/messages/content';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { openTopics, savedFolders } from '../chats/opentopics';
import { placeNow } from '../chats/order';
import { isMe, isSent, newestId, state, type Unsent } from '../state';

let lastTemp = 0;

/**
 * Pending copies, in the order of sending. `above` is the newest message before them: the service's record can only be newer. They
 * outlive the loaded list.
 */
const waiting = new Map<number, Unsent & { above: number }>();

/** Messages that have already taken the place of a pending copy. They can't be the answer to a second one. */
const answers = new Set<number>();

/** Deleted messages. The answer to a send may come after its message was deleted. */
const deleted = new Set<string>();
const nameOf = ({ chat_id, id }: Pick<Message, 'chat_id' | 'id'>): string => `${chat_id} ${id}`;
export const noteDeleted = (message: Pick<Message, 'chat_id' | 'id'>): void => void deleted.add(nameOf(message));
export const isDeleted = (message: Message): boolean => deleted.has(nameOf(message));

const isHere = ({ chat_id, topic_id }: Message): boolean => (openTopics.get(chat_id) ?? 0) === (topic_id ?? 0);

export const waitingIn = (chatId: number): Message[] =>
  [...waiting.values()].map(({ copy }) => copy).filter((copy) => copy.chat_id === chatId && isHere(copy));

/** The newest message of a chat that the client knows. */
export const newestKnown = (chatId: number): number =>
  Math.max(state.chats.get(chatId)?.last_message?.id ?? 0, newestId(state.msgs.get(chatId)));

function updateRow(chatId: number): void {
  const newest = [...waiting.values()].findLast(({ copy }) => copy.chat_id === chatId);
  if (newest) state.unsent.set(chatId, newest);
  else state.unsent.delete(chatId);
  bus.emit('chats', chatId);
}

/** Shows a message at once, as a pending copy, until the service's record takes its place. */
export function addPending(
  chatId: number,
  fields: Partial<Message> & Pick<Message, 'type'>,
  above = newestKnown(chatId),
  place = placeNow(),
): Message {
  const copy: Message = {
    id: null,
    temp: --lastTemp,
    chat_id: chatId,
    topic_id: openTopics.get(chatId),
    saved_folder: savedFolders.get(chatId),
    sender: state.me && { ...state.me },
    created_at: Date.now(),
    reactions: [],
    pending: true,
    ...fields,
  };
  waiting.set(lastTemp, { copy, above, place });
  updateRow(chatId);
  if (!isHere(copy)) return copy;
  const list = state.msgs.get(chatId);
  if (list) list.push(copy);
  else state.msgs.set(chatId, [copy]);
  bus.emit('msg:new', copy);
  return copy;
}

/** The copy is sent at this moment: only messages after `above` can be its answer. */
export function expectAnswer(temp: number, above: number): void {
  const entry = waiting.get(temp);
  if (entry) entry.above = above;
}

function takePending(temp: number): void {
  const chatId = waiting.get(temp)?.copy.chat_id;
  if (!chatId) return;
  waiting.delete(temp);
  const list = state.msgs.get(chatId);
  const at = list ? list.findLastIndex((message) => !isSent(message) && message.temp === temp) : -1;
  if (list && at >= 0) list.splice(at, 1);
  updateRow(chatId);
}

/** Puts the service's record in the place of a pending copy, or nothing if the message was deleted since. */
export function answerPending(temp: number, message: Message): void {
  if (isDeleted(message)) return failPending(message.chat_id, temp);
  takePending(temp);
  answers.add(message.id as number);
  bus.emit('msg:replace', { temp, msg: message });
}

export function failPending(chatId: number, temp: number): void {
  takePending(temp);
  bus.emit('msg:remove', { chat_id: chatId, temp });
}

/** What identifies the media of a message: the address of its file on the service, or the name of a built-in sticker. */
const mediaOf = ({ sent_url, media }: Partial<Message>): string | undefined => {
  const { url, items } = filesOf({ media });
  return sent_url ?? url ?? items?.[0]?.url ?? (media && 'emoji' in media ? media.emoji : undefined);
};

/** Whether this is the service's record of a pending copy that was sent after the message `above`. */
export const isAnswerTo = (message: Message, copy: Partial<Message>, above: number): boolean => {
  if (!isSent(message) || !isMe(message.sender)) return false;
  if (message.key) return message.key === copy.key;
  return (
    message.id > above &&
    !answers.has(message.id) &&
    message.type === copy.type &&
    (message.text ?? '') === (copy.text ?? '') &&
    (message.reply_to?.id ?? 0) === (copy.reply_to?.id ?? 0) &&
    mediaOf(message) === mediaOf(copy)
  );
};

/**
 * The user's own message may arrive as a frame before the answer to its request, or without one after a lost connection. It takes the
 * place of its pending copy at once, so that it isn't shown or sent twice.
 */
export function adopt(message: Message): void {
  for (const [temp, { copy, above }] of waiting) {
    if (copy.chat_id !== message.chat_id || !isAnswerTo(message, copy, above)) continue;
    return answerPending(temp, message);
  }
}
