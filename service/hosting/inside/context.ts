import type { BotChat, BotMessage, BotPerson, BotUpdate } from '../../bots/updates';
import { ask } from './door';

/** Further parameters of a method: `buttons`, `keyboard`, `html`, `markdown` … */
export type Options = Record<string, unknown>;

/** An event for the script's handlers. */
interface Happening {
  event: string;
  message?: BotMessage;
  chat: BotChat;
  from?: BotPerson;
  /** The person it is about, if that isn't the one who caused it. */
  user?: BotPerson;
  data?: string;
  status?: string;
}

/** The events in an update. Several people can join at once. */
export function happeningsOf(update: BotUpdate): Happening[] {
  const {
    message,
    channel_post: post,
    callback_query: press,
    chat_join_request: request,
    my_chat_member: own,
    chat_member: moved,
  } = update;
  if (press) return [{ event: 'callback', message: press.message, chat: press.message.chat, from: press.from, data: press.data }];
  if (request) return [{ event: 'join_request', ...request }];
  if (own) return own.new_chat_member.status === 'left' ? [] : [{ event: 'added', ...own, status: own.new_chat_member.status }];
  if (post) return [{ event: 'post', message: post, chat: post.chat, from: post.from }];
  // In groups, a service message reports the same.
  if (moved?.chat.type === 'channel') {
    const { user, status } = moved.new_chat_member;
    return [{ event: status === 'left' ? 'leave' : 'join', ...moved, user }];
  }
  if (!message) return [];
  const { chat, from, new_chat_members: came, left_chat_member: left, web_app_data: sent } = message;
  if (came) return came.map((user) => ({ event: 'join', message, chat, from, user }));
  if (left) return [{ event: 'leave', message, chat, from, user: left }];
  if (sent) return [{ event: 'web_app_data', message, chat, from, data: sent.data }];
  return [{ event: message.successful_payment ? 'payment' : 'message', message, chat, from }];
}

/** The `ctx` of handlers: an event with methods to answer it. */
export class Context {
  readonly event: string;
  readonly chat: BotChat;
  readonly chat_id: number;
  readonly from?: BotPerson;
  readonly user?: BotPerson;
  readonly message?: BotMessage;
  readonly text: string;
  readonly data?: string;
  readonly status?: string;
  readonly reply_to_message?: BotMessage;
  readonly successful_payment?: BotMessage['successful_payment'];
  /** The match of the handler's pattern. */
  match: RegExpMatchArray | null = null;
  /** The words after a command, and the whole text after it. */
  args: string[] = [];
  payload = '';

  constructor(
    { event, chat, from, user = from, message, data, status }: Happening,
    readonly update: BotUpdate,
  ) {
    this.event = event;
    this.chat = chat;
    this.chat_id = chat.id;
    this.from = from;
    this.user = user;
    this.message = message;
    this.text = message?.text ?? message?.caption ?? '';
    this.data = data;
    this.status = status;
    this.reply_to_message = message?.reply_to_message;
    this.successful_payment = message?.successful_payment;
  }

  api = (method: string, params: object): Promise<unknown> => ask('api', method, { chat_id: this.chat_id, ...params });
  private ofMessage = (method: string, params?: object) => this.api(method, { message_id: this.message?.message_id, ...params });
  private ofUser = (method: string, params?: object) => this.api(method, { user_id: this.user?.id, ...params });

  /** Answers in the same topic. */
  private answering = (method: string, params: object) =>
    this.api(method, { message_thread_id: this.message?.message_thread_id, ...params });

  reply = (text: unknown, options?: Options) => this.answering('sendMessage', { ...options, text: String(text) });
  replyPhoto = (photo: string, caption?: string, options?: Options) => this.answering('sendPhoto', { ...options, photo, caption });

  /** Shows a notice to the person who has pressed a button. */
  answer = (text?: string, options?: Options) =>
    this.api('answerCallbackQuery', { ...options, callback_query_id: this.update.callback_query?.id, text });

  edit = (text: unknown, options?: Options) => this.ofMessage('editMessageText', { ...options, text: String(text) });
  buttons = (options: Options) => this.ofMessage('editMessageReplyMarkup', options);
  delete = () => this.ofMessage('deleteMessage');

  mute = (minutes = 60) => this.ofUser('restrictChatMember', { minutes });
  ban = ({ deleteMessages = false } = {}) => this.ofUser('banChatMember', { revoke_messages: deleteMessages });
  approve = () => this.ofUser('approveChatJoinRequest');

  async isAdmin(): Promise<boolean> {
    const { status } = (await this.ofUser('getChatMember')) as { status: string };
    return status === 'creator' || status === 'administrator';
  }
}
