import type { Chat } from './chats';
import type { Message, Reaction } from './messages';
import type { BotMenu, User } from './people';

/** One frame of the realtime channel, in either direction. */
export interface Frame {
  t: string;
  d: unknown;
}

/** Frames that the service sends, by type. */
export interface ServerFrames {
  message: Message;
  message_edit: Message;
  message_delete: { chat_id: number; id: number };
  reactions: { chat_id: number; id: number; reactions: Reaction[] };
  read: { chat_id: number; user_id: number; message_id: number };
  /** The name tells who it is where the client doesn't know all members. */
  typing: { chat_id: number; user_id: number; name?: string; kind?: TypingKind };
  presence: { user_id: number; online: boolean; last_seen?: number | null };
  /** A whole record, or only what changed. */
  chat: Partial<Chat> & { id: number };
  chat_removed: { chat_id: number };
  chat_reload: { chat_id: number };
  friend: { type: 'request' | 'accepted' | string; user: User };
  notify: Notice;
  /** What the user types on another device. */
  draft: { chat_id: number; text: string };
  comments: { chat_id: number; id: number; count: number };
  'topic:deleted': { chat_id: number; topic_id: number };
  'topics:changed': { chat_id: number };
  'me:refresh': unknown;
  bot_answer: { url?: string; text?: string; show_alert?: boolean; game?: string };
  bot_menu: { bot_id: number; menu: BotMenu | null };
  earn: { today: number; count: number; cap: number; amount: number };
}

export type TypingKind = 'text' | 'voice' | 'video' | 'upload';

/** A notice of the service; `kind` decides which fields it has. */
export interface Notice {
  kind: string;
  title?: string;
  text?: string;
  emoji?: string;
  user?: User;
  chat_id?: number;
  post_id?: number;
  [field: string]: unknown;
}
