/** The service's records, as they travel. The client and `service/` share them, so a field that changes on one side fails to compile on the other. */

export type ChatType = 'private' | 'group' | 'channel' | 'secret';
export type ChatRole = 'owner' | 'admin' | 'member';

/** What the avatar, the badges and a name need; both users and chats have it. */
export interface Face {
  id?: number;
  name?: string;
  title?: string;
  avatar?: string | null;
  avatar_video?: string | null;
  /** Index of the initials' gradient, 0 to 7. */
  color?: number;
  frame?: string | null;
  verified?: boolean;
  emoji_status?: string | null;
  premium?: boolean;
  name_style?: string | null;
  saved?: boolean;
}

export interface User extends Face {
  id: number;
  name: string;
  username?: string | null;
  online?: boolean;
  last_seen?: number | null;
  is_bot?: boolean;
  bio?: string | null;
  bot_commands?: BotCommand[];
  bot_menu?: BotMenu | null;
  bot_description?: string | null;
}

export interface BotCommand {
  command: string;
  description?: string;
}

export interface BotMenu {
  type: 'web_app';
  text?: string;
  web_app: { url: string };
}

/** The signed-in user. */
export interface Me extends User {
  email?: string | null;
  email_verified?: boolean;
  twofa?: boolean;
  chatlock?: boolean;
  folders?: Folder[];
  premium_until?: number | null;
  is_admin?: boolean;
  staff_role?: string | null;
  privacy?: Record<string, unknown>;
  mail_required?: boolean;
  earn_asked?: boolean;
  gender?: 'm' | 'f' | null;
  /** "YYYY-MM-DD" */
  birth_date?: string | null;
  city?: string | null;
  activity?: string | null;
  premium_profile?: Record<string, unknown> | null;
}

export type FolderRule = 'private' | 'group' | 'channel' | 'bot' | 'unread';

export interface Folder {
  id: string;
  name: string;
  emoji?: string;
  chats: number[];
  types: FolderRule[];
}

export interface ChatMember extends User {
  role?: ChatRole;
  admin_title?: string | null;
  role_id?: number | null;
}

export interface Role {
  id: number;
  name: string;
  color?: string;
}

export interface ActiveCall {
  mode?: 'call' | 'room' | 'stream';
  count: number;
  participants: User[];
  host?: number;
}

export interface Chat extends Face {
  id: number;
  type: ChatType;
  title: string;
  username?: string | null;
  description?: string | null;
  banner?: string | null;
  peer?: User | null;
  member?: boolean;
  role?: ChatRole | null;
  my_rights?: Record<string, boolean> | null;
  perms?: Record<string, boolean> | null;
  roles?: Role[];
  /** The first ones, or all of a small group: the client gets them by themselves. */
  members?: ChatMember[];
  members_count?: number;
  /** How many members were online when the record was made. */
  online_count?: number;
  nicks?: Record<number, string>;
  my_nick?: string | null;
  is_public?: boolean;

  secret?: boolean;
  saved?: boolean;
  forum?: boolean;
  server?: boolean;

  last_message?: Message | null;
  unread?: number;
  mentions?: number;
  last_read_id?: number;
  /** The highest message id that another member has read. */
  peer_read_id?: number;

  /** A larger number stands higher; `true` counts as 1. */
  pinned?: boolean | number;
  archived?: boolean;
  hidden?: boolean;
  locked?: boolean;
  muted?: boolean;
  muted_topics?: number[];

  pinned_message?: Message | null;
  /** Auto-delete timer in seconds, 0 when off. */
  ttl?: number;
  theme?: string | null;
  wallpaper?: string | null;
  i_blocked?: boolean;
  write_restricted?: boolean;
  /** Monthly price of a paid channel in rubles. */
  sub_price?: number | null;
  slow_mode?: number;
  voice_room?: boolean;
  voice_sounds?: boolean;
  change_nick?: boolean;
  web_preview?: boolean;
  website?: string | null;
  join_requests?: boolean;
  invite_link?: string | null;
  level?: number;
  active_call?: ActiveCall | null;
}

export interface Topic {
  /** 0 is the general topic. */
  id: number;
  title?: string;
  icon?: string | null;
  color?: number;
  closed?: boolean;
  can_send?: boolean;
  created_by?: number;
  unread?: number;
}

export type MessageType =
  | 'text'
  | 'image'
  | 'gif'
  | 'video'
  | 'album'
  | 'sticker'
  | 'voice'
  | 'videonote'
  | 'file'
  | 'audio'
  | 'call'
  | 'location'
  | 'contact'
  | 'poll'
  | 'checklist'
  | 'dice'
  | 'game'
  | 'giveaway'
  | 'giveaway_result'
  | 'transfer'
  | 'gift'
  | 'invoice'
  | 'chat_sale'
  | 'import_req'
  | 'system'
  | 'enc';

export interface AlbumItem {
  type?: 'image' | 'video';
  url: string;
  w?: number;
  h?: number;
  duration?: number;
  spoiler?: boolean;
}

/** The payload of a message; which fields count depends on its type. */
export interface MessageMedia {
  url?: string;
  name?: string;
  size?: number;
  mime?: string;
  w?: number;
  h?: number;
  /** Seconds. */
  duration?: number;

  spoiler?: boolean;
  /** View-once media. */
  once?: boolean;
  viewed?: boolean;
  viewed_by?: number[];
  /** A paid post whose media is not bought yet. */
  locked?: boolean;
  count?: number;
  kind?: string;
  items?: AlbumItem[] | ChecklistItem[];

  /** Stickers. */
  preview?: string;
  builtin?: 'emoji' | 'noto' | 'ghost';
  emoji?: string;
  id?: number;
  pack_id?: number;

  /** Levels of a recording, 0 to 1. */
  waveform?: number[];

  /** Files: "clean" once checked, the name of a virus, a warning text. */
  scan?: string;
  virus?: string;
  warn?: string;

  title?: string;
  performer?: string;

  /** Calls and invoices. */
  status?: string;
  video?: boolean;

  lat?: number;
  lng?: number;
  accuracy?: number;
  live?: boolean;
  live_period?: number;
  until?: number;
  period?: number;
  updated?: number;
  stopped?: boolean;

  user_id?: number;
  username?: string;
  phone?: string;
  avatar?: string;
  color?: number;

  question?: string;
  options?: PollOption[];
  quiz?: boolean;
  anonymous?: boolean;
  correct?: number;
  explanation?: string;
  others_mark?: boolean;
  others_add?: boolean;

  value?: number;
  game?: string;
  amount?: number;
  price?: number;
  source?: string;
  invoice_id?: number;
  sale_id?: number;
  req_id?: number;

  /** Service lines. */
  open?: boolean;
  starts_at?: number;
  all_day?: boolean;
  /** Set on an automatic business reply. */
  business?: string;
}

export interface PollOption {
  text: string;
  votes?: number;
  voters?: number[];
}

export interface ChecklistItem {
  id?: number;
  text: string;
  done_by?: number | null;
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
  media?: MessageMedia | null;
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

export interface Message {
  /** Null on a copy that waits for the service's answer. */
  id: number | null;
  chat_id: number;
  topic_id?: number | null;
  type: MessageType;
  text?: string;
  sender?: User | null;
  created_at: number;
  edited_at?: number | null;
  deleted?: boolean;
  imported?: boolean;
  views?: number;
  read?: boolean;
  reactions?: Reaction[];
  reply_to?: ReplyRef | null;
  quote?: string | null;
  forward_from?: { name: string; id?: number } | null;
  via_bot?: { id: number; username: string } | null;
  reply_markup?: ReplyMarkup | null;
  media?: MessageMedia | null;
  price?: number;
  unlocked?: boolean;
  effect?: string | null;
  comments?: number;
  transcript?: string;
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

/** The body of POST /api/chats/{id}/messages. */
export interface SendBody {
  type: MessageType;
  text?: string;
  media?: MessageMedia;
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

export interface FriendLists {
  friends: User[];
  incoming: User[];
  outgoing: User[];
}

export interface UploadResult {
  url: string;
  name: string;
  size: number;
  mime: string;
}

export interface HealthInfo {
  ok: boolean;
  region?: string;
  region_name?: string;
  mirrors?: string[];
}

export interface SignInResult {
  token: string;
  user: Me;
}

/** A sign-in that wants a second factor first. */
export interface TwoFactor {
  need_2fa: true;
  ticket: string;
  email?: string | null;
  online?: boolean;
  totp?: boolean;
}

/** A sign-up whose address must be confirmed first. */
export interface EmailCode {
  need_email_code: true;
  ticket: string;
  email: string;
}

/** A message found by the search, with the chat it stands in. */
export interface FoundMessage extends Message {
  chat: Pick<Chat, 'id' | 'type' | 'title' | 'saved' | 'peer' | 'avatar' | 'avatar_video' | 'color'>;
}

export interface TagCount {
  tag: string;
  count: number;
}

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
