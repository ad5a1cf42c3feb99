import type { Chat, Me, Message, TypingKind } from './types';

export interface TypingEntry {
  until: number;
  name?: string;
  kind?: TypingKind;
}

export interface PresenceEntry {
  online: boolean;
  last_seen?: number | null;
}

/** What the client knows of the user's world. Screens read it; only `core` writes to it. */
export const state = {
  me: null as Me | null,
  chats: new Map<number, Chat>(),
  /** The loaded messages of a chat, ascending by id, pending copies last; in a forum those of the open topic. */
  msgs: new Map<number, Message[]>(),
  /** Whether older messages than the loaded ones exist. */
  hasMore: new Map<number, boolean>(),
  /** Chats whose loaded list ends before the newest message, after a jump into the history. */
  partial: new Set<number>(),
  typing: new Map<number, Map<number, TypingEntry>>(),
  presence: new Map<number, PresenceEntry>(),
  /** The chat whose conversation is on screen. */
  openChat: null as number | null,
  friendRequests: 0,
  chatsLoaded: false,
  offline: false,
};

export const isMe = (user: { id?: number } | null | undefined): boolean => !!user && user.id === state.me?.id;

export type Sent = Message & { id: number };
export const isSent = (message: Message): message is Sent => message.id !== null;

/** The newest message of a list that the service knows. */
export const newestId = (list: Message[] | undefined): number => list?.findLast(isSent)?.id ?? 0;
