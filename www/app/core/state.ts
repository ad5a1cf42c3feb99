import type { Chat, Me, Message, TypingKind } from '#common/types';

export interface TypingEntry {
  until: number;
  name?: string;
  kind?: TypingKind;
}

/** A message that the service doesn't have yet. */
export interface Unsent {
  copy: Message;
  /** Its place in the chat list: message ids order the chats, and this lies between two of them. */
  place: number;
}

export interface PresenceEntry {
  online: boolean;
  last_seen?: number | null;
}

/** What the client knows. Screens read it; only `core` writes to it. */
export const state = {
  me: null as Me | null,
  chats: new Map<number, Chat>(),
  /** The loaded messages of a chat by ascending id, pending copies last. In a forum, those of the open topic. */
  msgs: new Map<number, Message[]>(),
  /** Whether there are older messages than the loaded ones. */
  hasMore: new Map<number, boolean>(),
  /** Chats whose loaded list ends before the newest message, as after a jump to an old one. */
  partial: new Set<number>(),
  /** The newest pending copy of each chat, whether its messages are loaded or not. */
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

/** The id of the newest message in a list, pending copies aside. */
export const newestId = (list: Message[] | undefined): number => list?.findLast(isSent)?.id ?? 0;
