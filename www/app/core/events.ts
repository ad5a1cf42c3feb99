import type { Chat, FriendLists, Message, Reaction, SendBody, ServerFrames } from '#common/types';
import type { WaitingText } from './messages/waitingtexts';
import type { UploadJob } from './net/uploadjobs';

type FrameEvents = { [T in keyof ServerFrames as `ws:${T}`]: ServerFrames[T] };

/** All events of the bus with their payloads. Events within one family are in its `types.ts`; `npm run map` lists all. */
export interface Events extends FrameEvents {
  // The realtime channel
  'ws:open': undefined;
  'ws:close': undefined;
  'ws:reconnecting': undefined;
  /** After every frame. */
  'ws:any': undefined;
  'server:changed': string;
  'region:changed': { url: string; ms: number; region: string; region_name: string };

  // The client's state
  /** The user signs out or changes accounts. What must still be sent has to go out at once. */
  'page:end': undefined;
  /** The chat list changed: one chat, by its id, or the whole list. */
  chats: number | undefined;
  /** One chat changed, or the whole list was loaded. */
  [chat: `chat:${number}`]: Chat;
  chat_removed: number;
  /** Another member has read the chat up to this message. */
  'chat:read': { chat_id: number; message_id: number };
  /** The newest messages of a chat are on screen, and all are marked as read. */
  'chat:seen': number;
  typing: number;
  presence: number;
  /** Friends or friend requests changed; the lists are loaded again. */
  'friends:changed': undefined;
  'friends:lists': FriendLists;
  /** After every connection: screens load their newest page again. */
  resync: undefined;
  'me:changed': undefined;
  folders: undefined;
  settings: undefined;
  /** Once a minute, for texts such as "5 мин. назад" and "сегодня". */
  minute: undefined;
  /** The number on a tab's button: unread chats, friend requests. */
  'nav:badge': { tab: 'chats' | 'friends'; count: number };

  // Messages
  'msg:new': Message;
  'topic:msg': Message;
  'msg:edit': Message;
  'msg:delete': { chat_id: number; id: number };
  'msg:reactions': { chat_id: number; id: number; reactions: Reaction[] };
  /** The service's record takes the place of a pending copy. */
  'msg:replace': { temp: number; msg: Message };
  /** A pending copy failed and is gone. */
  'msg:remove': { chat_id: number; temp: number };
  /** A chat's whole history changed, and its loaded list was dropped. */
  'msgs:reload': number;
  /** Somebody else's new message, for `views/notices/`. */
  'msg:notify': { msg: Message; otherTopic: boolean };
  /** The service refused a text that had waited for a connection. The composer gives it back. */
  'outbox:refused': Pick<SendBody, 'text' | 'reply_to' | 'quote'> & { chatId: number; topic?: number; error: string };
  /** The service refused a message with files that had waited. Its sender decides whether to try again. */
  'outbox:held': { waiting: WaitingText; error: string };
  /** The files of a waiting message have to be uploaded: those of an earlier visit, or of a closed tab. */
  'outbox:files': WaitingText;
  'upload:progress': UploadJob;
  'uploads:changed': undefined;

  // A start, in this order
  /** Somebody is signed in, and nothing is drawn yet. */
  'start:user': undefined;
  /** The service has sent the chats, at once or after a time offline. */
  'start:online': undefined;

  /** The group call began or ended, or the user's own microphone, sound, screen or push-to-talk changed. */
  'gcall:changed': undefined;

  // The shell
  'tab:show': string;
  'tab:reselect': string;
  'viewer:close': undefined;

  // The account
  /** The user's money in rubles, whenever the service tells it. */
  'wallet:balance': number;
  logout: undefined;
  /** The service wants a check that the user is no program. */
  botcheck: undefined;

  // What a lower floor asks the family to open that owns the screen. Families call each other through `#screens`.
  'open:chat': number;
  /** Opens the chat at this message, in its topic. */
  'open:message': { chat_id: number; id: number };
  /** A public name, an invitation or another code from a link. */
  'open:name': string;
  'open:user': number;
  'open:post': number;
  'open:friends': undefined;
}
