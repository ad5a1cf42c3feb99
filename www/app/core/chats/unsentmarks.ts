import type { Chat } from '#common/types';
import { ls } from '../ls';
import { state } from '../state';

/** Up to which message the user has read a chat or topic. */
export interface ReadMark {
  userId?: number;
  chatId: number;
  topicId?: number;
  messageId: number;
  /** Nothing in the chat is unread up to this message. */
  covers: number;
}

const KEYS = 'read_';
const keyOf = ({ chatId, topicId }: Pick<ReadMark, 'chatId' | 'topicId'>): string =>
  KEYS + (topicId === undefined ? chatId : `${chatId}_${topicId}`);

/** Marks that the service hasn't confirmed. Those whose request failed are kept on the device. */
const marks = new Map<string, ReadMark>();
for (const key of ls.keys(KEYS)) {
  const mark = ls.get<ReadMark | null>(key);
  if (mark?.userId) marks.set(key, mark);
}

export const unsentMarks = (): ReadMark[] => [...marks.values()].filter(({ userId }) => userId === state.me?.id);

export function addMark(mark: ReadMark): void {
  mark.userId = state.me?.id;
  marks.set(keyOf(mark), mark);
}

export function keepMark(mark: ReadMark): void {
  if (marks.get(keyOf(mark)) === mark) ls.set(keyOf(mark), mark);
}

export function dropMark(mark: ReadMark): void {
  if (marks.get(keyOf(mark)) !== mark) return;
  marks.delete(keyOf(mark));
  ls.del(keyOf(mark));
}

/** Puts the user's own mark into a record that may be older than the mark. */
export function withMark(chat: Chat): Chat {
  const mark = marks.get(keyOf({ chatId: chat.id }));
  if (!mark || mark.userId !== state.me?.id) return chat;
  const last_read_id = Math.max(chat.last_read_id ?? 0, mark.messageId);
  return { ...chat, last_read_id, unread: mark.covers >= (chat.last_message?.id ?? 0) ? 0 : chat.unread };
}
