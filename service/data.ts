import type { ChatRole, ChatType, Folder, Me, Message, MessageType, Reaction, User } from '../www/app/core/types';
import { Store } from './store';

/** A person or a bot. The fields have the names under which they travel. */
export interface UserRow
  extends Pick<User, 'id' | 'name' | 'avatar' | 'color' | 'is_bot' | 'verified' | 'emoji_status' | 'bio'>,
    Pick<User, 'bot_commands' | 'bot_description'>,
    Pick<Me, 'email' | 'gender' | 'birth_date' | 'twofa'> {
  username: string;
  /** Salt and hash; a bot has none. */
  password?: string;
  last_seen: number;
  folders?: Folder[];
}

export interface ChatRow {
  id: number;
  type: ChatType;
  /** Empty in private chats: each side sees the other's name. */
  title: string;
  username?: string | null;
  description?: string;
  avatar?: string | null;
  color?: number;
  is_public?: boolean;
  saved?: boolean;
  verified?: boolean;
  pinned_id?: number | null;
  /** Followers without an account here. */
  audience?: number;
}

/** Somebody's place in a chat. */
export interface MemberRow {
  id: string;
  chat_id: number;
  user_id: number;
  role: ChatRole;
  /** The last message that they have read. */
  read: number;
  /** Messages up to this one are gone for them. */
  cleared?: number;
  /** They deleted the chat from their list; a new message brings it back. */
  away?: boolean;
  /** Unseen messages that mention them. */
  mentions?: number[];
  pinned?: number;
  archived?: boolean;
  muted?: boolean;
}

export interface MessageRow
  extends Pick<
      Message,
      'chat_id' | 'topic_id' | 'text' | 'created_at' | 'edited_at' | 'media' | 'effect' | 'forward_from' | 'saved_folder'
    >,
    Pick<Message, 'reply_markup'> {
  id: number;
  type: MessageType;
  /** Absent on service lines. */
  sender_id?: number;
  reply?: { id: number; sender_name: string; quote?: string };
  reactions?: Reaction[];
  /** Views by people without an account here. */
  views?: number;
  /** Who deleted it for themselves. */
  hidden_for?: number[];
  /** Which send it came from. */
  key?: string;
}

export interface SessionRow {
  /** The hash of the token: whoever reads the folder can't sign in with it. */
  id: string;
  user_id: number;
  device: string;
  created_at: number;
}

/** Something that a code finishes: a sign-up, the second step of a sign-in, a new password. */
export interface TicketRow {
  id: string;
  kind: 'register' | '2fa' | 'reset';
  email: string;
  code: string;
  expires: number;
  user_id?: number;
  account?: { username: string; password: string };
}

export interface UploadRow {
  /** The random name under which the file lies. */
  id: string;
  name: string;
  size: number;
  mime: string;
  user_id: number;
  virus?: string;
}

export interface DraftRow {
  id: string;
  chat_id: number;
  user_id: number;
  text: string;
  reply_to: number | null;
}

export interface ScheduledRow extends Pick<MessageRow, 'chat_id' | 'text' | 'topic_id' | 'saved_folder'> {
  id: number;
  user_id: number;
  send_at: number;
}

/** Two people, the first of whom asked. */
export interface FriendRow {
  id: string;
  from: number;
  to: number;
  accepted?: boolean;
}

export interface BlockRow {
  id: string;
}

/** Two ids as one key: a chat and its member, or a person and whom they blocked. */
export const pair = (a: number, b: number): string => `${a}:${b}`;

/** Everything that the service knows, with the indexes that its questions need. */
export class Data {
  readonly store: Store;
  readonly users;
  readonly chats;
  readonly members;
  readonly messages;
  readonly sessions;
  readonly tickets;
  readonly uploads;
  readonly drafts;
  readonly scheduled;
  readonly friends;
  readonly blocks;

  private names = new Map<string, UserRow | ChatRow>();
  private emails = new Map<string, number>();
  private byChat = new Map<number, Map<number, MemberRow>>();
  private byUser = new Map<number, Set<number>>();
  private history = new Map<number, MessageRow[]>();
  private readers = new Map<number, MemberRow[]>();

  constructor(folder: string) {
    const store = new Store(folder);
    this.store = store;
    this.users = store.table<UserRow>('users');
    this.chats = store.table<ChatRow>('chats');
    this.members = store.table<MemberRow>('members');
    this.messages = store.table<MessageRow>('messages');
    this.sessions = store.table<SessionRow>('sessions');
    this.tickets = store.table<TicketRow>('tickets');
    this.uploads = store.table<UploadRow>('uploads');
    this.drafts = store.table<DraftRow>('drafts');
    this.scheduled = store.table<ScheduledRow>('scheduled');
    this.friends = store.table<FriendRow>('friends');
    this.blocks = store.table<BlockRow>('blocks');

    this.users.watch((now, before) => {
      this.rename(now, before);
      if (before?.email) this.emails.delete(before.email.toLowerCase());
      if (now?.email) this.emails.set(now.email.toLowerCase(), now.id);
    });
    this.chats.watch((now, before) => this.rename(now, before));
    this.members.watch((now, before) => this.place(now, before));
    this.messages.watch((now, before) => this.file(now, before));
  }

  private rename(now: UserRow | ChatRow | undefined, before: UserRow | ChatRow | undefined): void {
    if (before?.username) this.names.delete(before.username.toLowerCase());
    if (now?.username) this.names.set(now.username.toLowerCase(), now);
  }

  private place(now: MemberRow | undefined, before: MemberRow | undefined): void {
    const { chat_id, user_id } = (now ?? before) as MemberRow;
    this.readers.delete(chat_id);
    let chat = this.byChat.get(chat_id);
    if (!chat) this.byChat.set(chat_id, (chat = new Map()));
    let user = this.byUser.get(user_id);
    if (!user) this.byUser.set(user_id, (user = new Set()));
    if (now) {
      chat.set(user_id, now);
      user.add(chat_id);
    } else {
      chat.delete(user_id);
      user.delete(chat_id);
    }
  }

  private file(now: MessageRow | undefined, before: MessageRow | undefined): void {
    const { chat_id, id } = (now ?? before) as MessageRow;
    let list = this.history.get(chat_id);
    if (!list) this.history.set(chat_id, (list = []));
    const at = firstFrom(list, id);
    const known = list[at]?.id === id ? 1 : 0;
    list.splice(at, known, ...(now ? [now] : []));
  }

  /** The person or chat with a public name, in any letter case, with or without the at sign. */
  named = (name: string): UserRow | ChatRow | undefined => this.names.get(name.replace(/^@/, '').toLowerCase());
  userByName(name: string): UserRow | undefined {
    const found = this.named(name);
    return found && this.users.get(found.id) === found ? (found as UserRow) : undefined;
  }
  userByEmail = (email: string): UserRow | undefined => this.users.get(this.emails.get(email.toLowerCase()));

  membersOf = (chatId: number): Map<number, MemberRow> => this.byChat.get(chatId) ?? new Map();
  member = (chatId: number, userId: number): MemberRow | undefined => this.byChat.get(chatId)?.get(userId);
  chatsOf = (userId: number): Set<number> => this.byUser.get(userId) ?? new Set();

  /** A chat's messages in ascending order. Not to be changed. */
  messagesOf = (chatId: number): readonly MessageRow[] => this.history.get(chatId) ?? [];

  /** Up to which message somebody other than this person has read. */
  readByOthers(chatId: number, userId?: number): number {
    let first = this.readers.get(chatId);
    if (!first) {
      first = [...this.membersOf(chatId).values()].sort((a, b) => b.read - a.read);
      this.readers.set(chatId, first);
    }
    return first.find((member) => member.user_id !== userId)?.read ?? 0;
  }

  privateChat(a: number, b: number): ChatRow | undefined {
    for (const id of this.chatsOf(a)) {
      const chat = this.chats.get(id);
      if (chat?.type === 'private' && (a === b ? chat.saved : !chat.saved && this.member(id, b))) return chat;
    }
    return undefined;
  }

  blocked = (by: number, whom: number): boolean => !!this.blocks.get(pair(by, whom));
}

/** Where the first message from an id on stands in a sorted list. */
export function firstFrom(list: readonly { id: number }[], id: number): number {
  let [low, high] = [0, list.length];
  // New messages come at the end.
  if (!high || list[high - 1].id < id) return high;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (list[middle].id < id) low = middle + 1;
    else high = middle;
  }
  return low;
}
