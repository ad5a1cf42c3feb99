import type { Chat } from './chats';
import type { MediaOf, MessageType, NewChecklist, NewPoll } from './media';
import type { User } from './people';

/** A message. `Message<'poll'>` has the media of a poll; `isKind` tests for it. */
export interface Message<T extends MessageType = MessageType> {
  /** Null in a copy that waits for the service's answer. */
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
  /** Somebody else has read it. Set in chats with topics; elsewhere the chat has `peer_read_id`. */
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
  /** Its translation or transcript is stored, and available even if the service can't make new ones. */
  known_words?: boolean;
  saved_folder?: number | null;
  /** The `key` of the request that sent it. Not every service returns it. */
  key?: string;

  /** Fields of the client: a negative temporary id, a waiting copy, a decrypted message. */
  temp?: number;
  pending?: boolean;
  /** The address of the uploaded file, while a waiting copy still shows the local one. */
  sent_url?: string;
  __enc?: boolean;
  /** The first message that is sealed for or by another key than before. */
  new_key?: boolean;
}

export interface Reaction {
  emoji: string;
  /** The ids of the people. Their number is the count shown. */
  users: number[];
}

/** The message that was replied to, as the reply shows it. */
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
   * The client's own id for the message. Browsers repeat a request whose connection breaks: with the key, the message is still sent
   * only once.
   */
  key?: string;
  /** It has waited for the connection or for its upload. The service doesn't take many such messages for flooding. */
  waited?: boolean;
}

/** A scheduled text. */
export interface Scheduled extends Pick<Message, 'chat_id' | 'type' | 'text' | 'media'> {
  id: number;
  send_at: number;
  /** Why it couldn't be sent at its time. */
  refused?: string | null;
}

/** A message in search results, with its chat. */
export interface FoundMessage extends Message {
  chat: Pick<Chat, 'id' | 'type' | 'title' | 'saved' | 'forum' | 'peer' | 'avatar' | 'avatar_video' | 'color'>;
  /** The title of its topic. */
  topic?: string;
}

export interface TagCount {
  tag: string;
  count: number;
}
