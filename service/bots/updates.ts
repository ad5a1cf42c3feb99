import type { UserRow } from '../people/tables';

/** What a bot is told, in the form that its own server gets. */
export interface BotUpdate {
  update_id: number;
  /** A message in a private chat, or in a group with the bot. */
  message?: BotMessage;
  /** A post in a channel where the bot is administrator. */
  channel_post?: BotMessage;
  callback_query?: { id: string; from: BotPerson; message: BotMessage; data: string };
  chat_join_request?: { chat: BotChat; from: BotPerson; date: number };
  /** The bot's own status in a chat has changed. */
  my_chat_member?: { chat: BotChat; new_chat_member: { status: 'administrator' | 'member' | 'left' } };
  /** Somebody has joined or left a chat where the bot is administrator. In groups, a `message` comes as well. */
  chat_member?: { chat: BotChat; from: BotPerson; date: number; new_chat_member: { user: BotPerson; status: 'member' | 'left' } };
  inline_query?: { id: string; from: BotPerson; query: string; offset: string };
}

/**
 * Something that a script did for an update before its process broke: a request with its answer, or a change of the storage or a
 * file. It isn't done again when the update is repeated.
 */
export interface Done {
  of: 'ask' | 'key' | 'file';
  name: string;
  /** The answer, or the earlier value in the storage. Missing if it was too long. */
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
  /** The id of the person in a private chat, or the negative id of a group or channel. */
  id: number;
  type: 'private' | 'group' | 'channel';
  title?: string;
  first_name?: string;
  username?: string;
}

/** Times are in seconds, as bot libraries expect. */
export interface BotMessage {
  /** 0 for a service message about a member who has joined or left. */
  message_id: number;
  /** The topic or channel. */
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
  /** Data from a mini-app that was opened by a keyboard button. */
  web_app_data?: { data: string; button_text: string };
  [media: string]: unknown;
}

declare module '../base/service' {
  interface Happenings {
    /** A bot may have updates for its webhook. `moved`: the address was changed. */
    'update waits': { bot_id: number; moved?: boolean };
    /**
     * An update for a person's bot. A listener that handles it sets `taken`; otherwise it is stored until the bot gets it. `handOn`
     * passes it to a script that runs here, after the transaction.
     */
    'bot update': { bot: UserRow; update: BotUpdate; taken?: boolean; handOn?: () => void };
  }
}
