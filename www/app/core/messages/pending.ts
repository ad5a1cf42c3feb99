import { filesOf } from '#common/messages/content';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { openTopics, savedFolders } from '../chats/opentopics';
import { placeNow } from '../chats/order';
import { isMe, isSent, newestId, state, type Unsent } from '../state';

let lastTemp = 0;

/**
 * The copies that wait for the service's answer, in the order of sending, each with the newest message that was there
 * before it: its own one can only be newer. They outlive the loaded list.
 */
const waiting = new Map<number, Unsent & { above: number }>();

/** Messages that already took the place of a pending copy: they can't answer a second one. */
const answers = new Set<number>();

/** What was deleted, by chat and number. The answer to its sending may come later than that. */
const deleted = new Set<string>();
const nameOf = ({ chat_id, id }: Pick<Message, 'chat_id' | 'id'>): string => `${chat_id} ${id}`;
export const noteDeleted = (message: Pick<Message, 'chat_id' | 'id'>): void => void deleted.add(nameOf(message));
export const isDeleted = (message: Message): boolean => deleted.has(nameOf(message));

const isHere = ({ chat_id, topic_id }: Message): boolean => (openTopics.get(chat_id) ?? 0) === (topic_id ?? 0);

export const waitingIn = (chatId: number): Message[] =>
  [...waiting.values()].map(({ copy }) => copy).filter((copy) => copy.chat_id === chatId && isHere(copy));

/** The newest message that the client knows of a chat. */
export const newestKnown = (chatId: number): number =>
  Math.max(state.chats.get(chatId)?.last_message?.id ?? 0, newestId(state.msgs.get(chatId)));

/** The row of the chat shows the newest of its copies. */
function tellRow(chatId: number): void {
  const newest = [...waiting.values()].findLast(({ copy }) => copy.chat_id === chatId);
  if (newest) state.unsent.set(chatId, newest);
  else state.unsent.delete(chatId);
  bus.emit('chats', chatId);
}

/** Shows what the user sends at once, until the service's record takes its place. */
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
  tellRow(chatId);
  if (!isHere(copy)) return copy;
  const list = state.msgs.get(chatId);
  if (list) list.push(copy);
  else state.msgs.set(chatId, [copy]);
  bus.emit('msg:new', copy);
  return copy;
}

/** The copy goes out now: messages after this one may be its answer. */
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
  tellRow(chatId);
}

/** The service's record takes the place of a pending copy. One that has been deleted since leaves nothing there. */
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

/** What tells the media of two messages apart: the address of the file, as the service knows it, or a built-in sticker. */
const mediaOf = ({ sent_url, media }: Partial<Message>): string | undefined => {
  const { url, items } = filesOf({ media });
  return sent_url ?? url ?? items?.[0]?.url ?? (media && 'emoji' in media ? media.emoji : undefined);
};

/** Whether the message is what became of a copy that was made when the message `above` was the newest. */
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
 * The user's own message may arrive before the answer to the request that sent it, or without any answer when the
 * connection broke. It then takes the place of its pending copy at once: one row, and nothing is sent twice.
 */
export function adopt(message: Message): void {
  for (const [temp, { copy, above }] of waiting) {
    if (copy.chat_id !== message.chat_id || !isAnswerTo(message, copy, above)) continue;
    return answerPending(temp, message);
  }
}
