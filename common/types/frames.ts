import type { ActiveCall, Chat } from './chats';
import type { Message, Reaction } from './messages';
import type { User } from './people';

/** One frame of the realtime channel, in either direction. */
export interface Frame {
  t: string;
  d: unknown;
}

/** Frames that the service sends, by type. Those of one screen family stand in its `types.ts`. */
export interface ServerFrames {
  message: Message;
  message_edit: Message;
  message_delete: { chat_id: number; id: number };
  reactions: { chat_id: number; id: number; reactions: Reaction[] };
  /** Of others it names the topic, where a chat has them. */
  read: { chat_id: number; user_id: number; message_id: number; topic_id?: number };
  /** The name tells who it is where the client doesn't know all members. */
  typing: { chat_id: number; user_id: number; name?: string; kind?: TypingKind };
  presence: { user_id: number; online: boolean; last_seen?: number | null };
  /** A whole record, or only what changed. */
  chat: Partial<Chat> & { id: number };
  chat_removed: { chat_id: number };
  chat_reload: { chat_id: number };
  friend: { type: 'request' | 'accepted' | string; user: User };
  notify: Notice;
  /** Rubles. */
  wallet: { balance: number };
  /** The catalogue of gifts. */
  gifts_changed: unknown;
  'me:refresh': unknown;
  /** What goes on in a chat's call, or that it is over. A server's channels have ids below 0. */
  'gcall:state': { chat_id: number; state: ActiveCall | null };
}

/** Frames that the client sends, by type. Those of one screen family stand in its `types.ts`. */
export interface ClientFrames {
  typing: { chat_id: number; topic_id?: number; kind: TypingKind };
}

export type TypingKind = 'text' | 'voice' | 'video' | 'upload';

/** A notice of the service; `kind` decides which fields it has. */
export interface Notice {
  kind: string;
  title?: string;
  text?: string;
  emoji?: string;
  /** Rubles. */
  amount?: number;
  user?: User;
  chat_id?: number;
  post_id?: number;
  [field: string]: unknown;
}
