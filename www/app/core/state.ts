import type { Chat, Me, Message, TypingKind } from '#common/types';

export interface TypingEntry {
  until: number;
  name?: string;
  kind?: TypingKind;
}

/** What the user has sent and the service hasn't got yet. */
export interface Unsent {
  copy: Message;
  /** Where it stands among the messages of all chats, in the order of their ids: between two of them. */
  place: number;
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
  /** The newest pending copy of each chat that has any, whether its messages are loaded or not. */
  unsent: new Map<number, Unsent>(),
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
