import type { Chat } from './chats';
import type { MediaOf, MessageType, NewChecklist, NewPoll } from './media';
import type { User } from './people';

/** A message; `Message<'poll'>` is one whose media are known, and `isKind` finds out. */
export interface Message<T extends MessageType = MessageType> {
  /** Null on a copy that waits for the service's answer. */
  id: number | null;
  chat_id: number;
  topic_id?: number | null;
  type: T;
  text?: string;
  media?: MediaOf[T] | null;
  sender?: User | null;
  created_at: number;
  edited_at?: number | null;
  deleted?: boolean;
  imported?: boolean;
  views?: number;
  /** Somebody else has read it: the mark of messages in topics, elsewhere the chat's `peer_read_id` tells it. */
  read?: boolean;
  reactions?: Reaction[];
  reply_to?: ReplyRef | null;
  quote?: string | null;
  forward_from?: { name: string; id?: number } | null;
  via_bot?: { id: number; username: string } | null;
  reply_markup?: ReplyMarkup | null;
  price?: number;
  unlocked?: boolean;
  effect?: string | null;
  comments?: number;
  transcript?: string;
  /** The service knows its translation, or what it says, also where it can't find that out of others. */
  known_words?: boolean;
  saved_folder?: number | null;
  /** Which send it came from, as the sender's client named it. Not every service tells. */
  key?: string;

  /** The client's own marks: a negative temporary id, waiting, made from an end-to-end encrypted message. */
  temp?: number;
  pending?: boolean;
  /** Where the file of a waiting copy was uploaded, while the copy still shows the local one. */
  sent_url?: string;
  __enc?: boolean;
}

export interface Reaction {
  emoji: string;
  /** Ids of the people who gave it; their number is the count shown. */
  users: number[];
}

/** The message answered, as the answer carries it. */
export interface ReplyRef {
  id: number;
  sender_name?: string;
  quote?: string | null;
  type?: MessageType;
  text?: string;
  media?: MediaOf[MessageType] | null;
  deleted?: boolean;
  price?: number;
}

export interface InlineButton {
  text: string;
  icon?: string;
  style?: string;
  color?: string;
  color2?: string;
  effect?: string;
  url?: string;
  web_app?: { url: string };
  copy_text?: { text: string };
  pay?: boolean;
  switch_inline_query?: string;
  switch_inline_query_current_chat?: string;
  callback_data?: string;
}

export interface ReplyMarkup {
  inline_keyboard?: InlineButton[][];
  keyboard?: InlineButton[][];
  one_time_keyboard?: boolean;
  remove_keyboard?: boolean;
  _bot?: number;
}

/** The body of POST /api/chats/{id}/messages. */
export interface SendBody {
  type: MessageType;
  text?: string;
  media?: MediaOf[MessageType] | NewPoll | NewChecklist;
  reply_to?: number;
  quote?: string;
  effect?: string;
  price?: number;
  schedule_at?: number;
  topic_id?: number;
  saved_folder?: number | null;
  /**
   * The client's own name for the message. Browsers repeat a request by themselves when its connection breaks: however
   * often one arrives, a service that minds the key takes the message once.
   */
  key?: string;
}

/** A text that the service sends at its time. */
export interface Scheduled extends Pick<Message, 'chat_id' | 'type' | 'text' | 'media'> {
  id: number;
  send_at: number;
  /** Why it didn't go out at its time. */
  refused?: string | null;
}

/** A message found by the search, with the chat it stands in. */
export interface FoundMessage extends Message {
  chat: Pick<Chat, 'id' | 'type' | 'title' | 'saved' | 'forum' | 'peer' | 'avatar' | 'avatar_video' | 'color'>;
  /** What its topic is called, where the chat has some. */
  topic?: string;
}

export interface TagCount {
  tag: string;
  count: number;
}
