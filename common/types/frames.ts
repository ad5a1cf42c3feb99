import type { ActiveCall, Chat } from './chats';
import type { Message, Reaction } from './messages';
import type { User } from './people';

/** A frame of the realtime channel, in either direction. */
export interface Frame {
  t: string;
  d: unknown;
}

/** Frames from the service by type. Areas declare theirs in `common/records/`. */
export interface ServerFrames {
  message: Message;
  message_edit: Message;
  message_delete: { chat_id: number; id: number };
  reactions: { chat_id: number; id: number; reactions: Reaction[] };
  /** `topic_id` is set in chats with topics. */
  read: { chat_id: number; user_id: number; message_id: number; topic_id?: number };
  /** `name` is for clients that don't have all members. */
  typing: { chat_id: number; user_id: number; name?: string; kind?: TypingKind };
  presence: { user_id: number; online: boolean; last_seen?: number | null };
  /** A whole record, or only the changed fields. */
  chat: Partial<Chat> & { id: number };
  chat_removed: { chat_id: number };
  chat_reload: { chat_id: number };
  friend: { type: 'request' | 'accepted' | string; user: User };
  notify: Notice;
  /** Rubles. */
  wallet: { balance: number };
  /** The catalogue of gifts has changed. */
  gifts_changed: unknown;
  'me:refresh': unknown;
  /** The call in a chat, or null when it is over. The id of a voice channel is negative. */
  'gcall:state': { chat_id: number; state: ActiveCall | null };
}

/** Frames from the client by type. Areas declare theirs in `common/records/`. */
export interface ClientFrames {
  typing: { chat_id: number; topic_id?: number; kind: TypingKind };
}

export type TypingKind = 'text' | 'voice' | 'video' | 'upload';

/** A notice from the service. `kind` decides which fields it has. */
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
