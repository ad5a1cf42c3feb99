import type { Chat } from '#common/types';
import { ls } from '../ls';
import { state } from '../state';

/** Up to where the user has read a chat, or a topic of a forum. */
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

/** The marks that the service hasn't confirmed. Those that met no connection are here after a restart too. */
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

/** What the service says of a chat may be from before a mark that it hasn't got yet. */
export function withMark(chat: Chat): Chat {
  const mark = marks.get(keyOf({ chatId: chat.id }));
  if (!mark || mark.userId !== state.me?.id) return chat;
  const last_read_id = Math.max(chat.last_read_id ?? 0, mark.messageId);
  return { ...chat, last_read_id, unread: mark.covers >= (chat.last_message?.id ?? 0) ? 0 : chat.unread };
}
