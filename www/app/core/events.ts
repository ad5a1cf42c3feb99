import type { Chat, FriendLists, Message, Reaction, SendBody, ServerFrames } from '#common/types';
import type { WaitingText } from './messages/waitingtexts';
import type { UploadJob } from './net/uploadjobs';

/** A realtime frame arrives as `ws:` and its type. */
type FrameEvents = { [T in keyof ServerFrames as `ws:${T}`]: ServerFrames[T] };

/**
 * The events of the bus with their payloads: reading this is reading how the parts talk. What only one family emits or hears
 * stands in its `types.ts`; `npm run map` lists all.
 */
export interface Events extends FrameEvents {
  // The realtime channel
  'ws:open': undefined;
  'ws:close': undefined;
  'ws:reconnecting': undefined;
  /** After every frame that was passed on. */
  'ws:any': undefined;
  'server:changed': string;
  'region:changed': { url: string; ms: number; region: string; region_name: string };

  // The client's state
  /** The page's user leaves it. What has to go out must do so at once. */
  'page:end': undefined;
  /** The chat list changed: one chat, by its id, or the list as a whole. */
  chats: number | undefined;
  /** One chat changed, with its merged record, or the whole list came anew. */
  [chat: `chat:${number}`]: Chat;
  chat_removed: number;
  /** Another member has read up to the message. */
  'chat:read': { chat_id: number; message_id: number };
  /** The user sees the newest messages of a chat, and all of them are marked as read. */
  'chat:seen': number;
  typing: number;
  presence: number;
  /** Somebody asked for friendship, agreed or changed their mind, the user among them: the lists are asked for again. */
  'friends:changed': undefined;
  'friends:lists': FriendLists;
  /** After every connection: what is on screen loads its newest page again. */
  resync: undefined;
  'me:changed': undefined;
  folders: undefined;
  settings: undefined;
  /** Another minute has gone, and with it what "5 мин. назад" or "сегодня" meant. */
  minute: undefined;
  /** What a tab's button counts: unread chats, friend requests. */
  'nav:badge': { tab: 'chats' | 'friends'; count: number };

  // Messages
  'msg:new': Message;
  /** A message of a forum topic that is not on screen. */
  'topic:msg': Message;
  'msg:edit': Message;
  'msg:delete': { chat_id: number; id: number };
  'msg:reactions': { chat_id: number; id: number; reactions: Reaction[] };
  /** A pending copy is answered by the service's record. */
  'msg:replace': { temp: number; msg: Message };
  /** A pending copy failed and is gone. */
  'msg:remove': { chat_id: number; temp: number };
  /** A chat's whole history changed and its list was dropped. */
  'msgs:reload': number;
  /** Somebody else's new message: whoever draws notices decides what the user hears and sees. */
  'msg:notify': { msg: Message; otherTopic: boolean };
  /** The service refused, in its words, what had waited for a connection. A typed text may still be wanted. */
  'outbox:refused': Pick<SendBody, 'text' | 'reply_to' | 'quote'> & { chatId: number; topic?: number; error: string };
  /** The service refused a message that had waited with its files. Its sender is to say whether to try again. */
  'outbox:held': { waiting: WaitingText; error: string };
  /** The files of a message that was left waiting have to go on: those of an earlier visit, or of a tab that was closed. */
  'outbox:files': WaitingText;
  'upload:progress': UploadJob;
  'uploads:changed': undefined;

  // A start, in this order
  /** Somebody is signed in, and nothing of theirs is on the screen yet. */
  'start:user': undefined;
  /** The service has answered with the chats, at once or after a while offline. */
  'start:online': undefined;

  /** The group call began or ended, or something of the user's own changed in it: microphone, sound, screen, push-to-talk. */
  'gcall:changed': undefined;

  // The shell
  'tab:show': string;
  'tab:reselect': string;
  'viewer:close': undefined;

  // The account
  /** What the user has, in rubles, whenever the service tells it. */
  'wallet:balance': number;
  logout: undefined;
  /** The service wants to know that a person is here. */
  botcheck: undefined;

  // What a lower floor asks the family to open that owns the screen. Families call each other through `#screens`.
  'open:chat': number;
  /** The chat of a message, at that message and in its topic. */
  'open:message': { chat_id: number; id: number };
  /** A public name, an invitation or another code, as a start address has it. */
  'open:name': string;
  'open:user': number;
  'open:post': number;
  'open:friends': undefined;
}
