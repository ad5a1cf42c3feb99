/*
 * Filters and sorts the chats held in `state`; `sortedChats` works on a copy, so the map keeps its
 * own order.
 */
import { state } from './state';
import type { Chat } from './types';

/**
 * `true` ranks 1, a number as itself: a pin of 2 precedes `true`.
 */
const rank = (chat: Chat): number => Number(chat.pinned ?? 0);

/** The order of the chat list: pinned first, then the newest message. */
export const compareChats = (a: Chat, b: Chat): number =>
  rank(b) - rank(a) || (b.last_message?.id ?? 0) - (a.last_message?.id ?? 0) || b.id - a.id;

export const isListed = (chat: Chat, archived = false, withHidden = false): boolean =>
  !!chat.member && !!chat.archived === archived && (withHidden || !chat.hidden);

export const sortedChats = (archived = false, withHidden = false): Chat[] =>
  [...state.chats.values()].filter((chat) => isListed(chat, archived, withHidden)).sort(compareChats);
