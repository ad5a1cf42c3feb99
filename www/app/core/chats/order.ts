import type { Chat, Message } from '#common/types';
import { isMe, state } from '../state';

const rank = (chat: Chat): number => Number(chat.pinned ?? 0);

const newsOf = ({ id, last_message: last }: Chat): number => Math.max(last?.id ?? 0, state.unsent.get(id)?.place ?? 0);

/** The order of the chat list: pinned first, then the newest message. */
export const compareChats = (a: Chat, b: Chat): number => rank(b) - rank(a) || newsOf(b) - newsOf(a) || b.id - a.id;

/** The place of a message that is sent at this moment: above all known messages, and below the next one that comes. */
export function placeNow(): number {
  let newest = 0;
  for (const chat of state.chats.values()) newest = Math.max(newest, newsOf(chat));
  return newest + 0.001;
}

/** The message in a chat's row: the user's unsent one, unless somebody else has written since. */
export function lastOf({ id, last_message: last }: Chat): Message | null | undefined {
  const unsent = state.unsent.get(id);
  // An unsent message is newer than the user's own last one. Beside a message of somebody else, its place decides.
  return unsent && (isMe(last?.sender) || unsent.place > (last?.id ?? 0)) ? unsent.copy : last;
}

export const isListed = (chat: Chat, archived = false, withHidden = false): boolean =>
  !!chat.member && !!chat.archived === archived && (withHidden || !chat.hidden);

export const sortedChats = (archived = false, withHidden = false): Chat[] =>
  [...state.chats.values()].filter((chat) => isListed(chat, archived, withHidden)).sort(compareChats);
