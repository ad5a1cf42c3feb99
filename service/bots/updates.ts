import type { UserRow } from '../people/tables';

/** What a bot hears, in the shape in which its own server gets it, too. */
export interface BotUpdate {
  update_id: number;
  /** Somebody wrote in a private chat or a group that the bot is in. */
  message?: BotMessage;
  /** A post of a channel that it is an administrator of. */
  channel_post?: BotMessage;
  callback_query?: { id: string; from: BotPerson; message: BotMessage; data: string };
  chat_join_request?: { chat: BotChat; from: BotPerson; date: number };
  /** What the bot itself is in a chat has changed. */
  my_chat_member?: { chat: BotChat; new_chat_member: { status: 'administrator' | 'member' | 'left' } };
  /** Somebody has come or gone where the bot is an administrator. In groups a `message` tells it, too. */
  chat_member?: { chat: BotChat; from: BotPerson; date: number; new_chat_member: { user: BotPerson; status: 'member' | 'left' } };
  inline_query?: { id: string; from: BotPerson; query: string; offset: string };
}

/**
 * Something that came of an update before its handlers were through: an answer of the service, or a change in the storage or in a
 * file. Whoever is told of the update again doesn't do it twice.
 */
export interface Done {
  of: 'ask' | 'key' | 'file';
  name: string;
  /** The answer, or what the storage held there before, unless that was long. */
  was?: { value: unknown };
}

export interface BotPerson {
  id: number;
  is_bot: boolean;
  first_name: string;
  last_name?: string;
  username?: string;
}

export interface BotChat {
  /** Of a private chat the number of the person in it, of a group or channel its own below zero. */
  id: number;
  type: 'private' | 'group' | 'channel';
  title?: string;
  first_name?: string;
  username?: string;
}

/** Times are in seconds, as bots' libraries expect them. */
export interface BotMessage {
  /** 0 where nothing was written: somebody has come or gone. */
  message_id: number;
  /** The topic or channel of the group in which it stands. */
  message_thread_id?: number;
  chat: BotChat;
  from?: BotPerson;
  date: number;
  text?: string;
  caption?: string;
  reply_to_message?: BotMessage;
  new_chat_members?: BotPerson[];
  left_chat_member?: BotPerson;
  successful_payment?: { currency: 'RUB'; total_amount: number; invoice_payload: string };
  /** What a mini-app has sent that was opened from the keyboard. */
  web_app_data?: { data: string; button_text: string };
  [media: string]: unknown;
}

declare module '../base/service' {
  interface Happenings {
    /** Something may wait for a bot's own server, which has another address now, or the same. */
    'update waits': { bot_id: number; moved?: boolean };
    /**
     * Something has happened that a bot of somebody's is to know. Whoever has dealt with it sets `taken`. Otherwise it waits
     * until the bot fetches it, and whoever runs the bot here does so in `handOn`, which comes after the transaction.
     */
    'bot hears': { bot: UserRow; update: BotUpdate; taken?: boolean; handOn?: () => void };
  }
}
