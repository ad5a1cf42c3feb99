import type { AdminRight, ToldRight } from '../chats/rights';
import type { Message } from './messages';
import type { ActivityStatus, Face, User } from './people';

export type ChatType = 'private' | 'group' | 'channel' | 'secret';

export type ChatRole = 'owner' | 'admin' | 'member';

/** Rights by key: 1 is allowed, a missing one counts as 0. */
export type RightMap = Record<string, 0 | 1>;

export interface ChatMember extends User {
  role?: ChatRole;
  admin_title?: string | null;
  /** The rights of an administrator. */
  rights?: RightMap | null;
  /** The role of a group's member. */
  role_id?: number | null;
  /** The roles of a server's member. */
  role_ids?: number[];
  /** Their nickname on this server. */
  nick?: string | null;
}

/** A badge that can also give rights. The most senior role has the lowest position. */
export interface Role {
  id: number;
  name: string;
  color?: string;
  icon?: string | null;
  position?: number;
}

/** An ordinary call, a room that people join and leave, or a stream with one host. */
export type CallMode = 'call' | 'room' | 'stream';

/** A participant of a call, as people outside the call see them. */
export interface CallParticipant extends User {
  speaking?: boolean;
  muted?: boolean;
  /** They have muted all others. */
  deaf?: boolean;
  video?: boolean;
  /** They share their screen. */
  screen?: boolean;
  /** They record the call. */
  recording?: boolean;
  /** Other voices get quieter while they speak. */
  prio?: boolean;
  activity?: ActivityStatus | null;
}

/** A video that the participants of a call watch together. */
export interface WatchState {
  /** Changes with each new video. */
  id: string;
  kind: 'yt' | 'file';
  /** The video's id on its site, or the address of the file. */
  src: string;
  title: string;
  playing: boolean;
  /** The position in seconds at the time `at`, which is the service's time in ms. */
  pos: number;
  at: number;
  rate?: number;
}

/** The call in a chat. */
export interface ActiveCall {
  mode?: CallMode;
  count: number;
  participants: CallParticipant[];
  /** The person on air in a stream. */
  host?: number;
  watch?: WatchState | null;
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
  /** The user's rights from a rank or roles. Null for ordinary members. */
  my_rights?: Partial<Record<AdminRight, 0 | 1>> | null;
  /** What all members may do. */
  perms?: RightMap | null;
  /** What the user may do, whether as a member, by a role or by their rank. */
  my_perms?: Partial<Record<ToldRight, 0 | 1>>;
  roles?: Role[];
  /** The first members, or all of a small group. The client loads the rest itself. */
  members?: ChatMember[];
  members_count?: number;
  /** Members online at the time of the answer. */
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
  /** The last message that another member has read. */
  peer_read_id?: number;
  /** Changes whenever messages get new ids, as an import puts older ones before them. */
  renumbered?: number;

  /** The highest number comes first. `true` counts as 1. */
  pinned?: boolean | number;
  archived?: boolean;
  hidden?: boolean;
  locked?: boolean;
  muted?: boolean;
  muted_topics?: number[];

  pinned_message?: Message | null;
  /** The pinned messages of topics, without the general one. */
  topic_pins?: Message[];
  /** Why the user can't write anywhere in this group, and until when. For silenced users there is `silenced_until`. */
  cant_write?: { why: string; until?: number } | null;
  /** After how many seconds messages are deleted, 0 for never. */
  ttl?: number;
  /** The last message before the timer was set: it and older ones stay. */
  ttl_after?: number | null;
  theme?: string | null;
  wallpaper?: string | null;
  i_blocked?: boolean;
  write_restricted?: boolean;
  /** Monthly price of a paid channel in rubles. */
  sub_price?: number | null;
  /** The mark of the current offer. */
  sub_mark?: string;
  slow_mode?: number;
  voice_room?: boolean;
  voice_sounds?: boolean;
  change_nick?: boolean;
  web_preview?: boolean;
  website?: string | null;
  /** How many people ask to join. Only for those who can approve them. */
  join_requests?: number;
  invite_link?: string | null;
  level?: number;
  /** Null without a call. */
  active_call?: ActiveCall | null;
}

export interface Topic {
  /** 0 is the general topic. */
  id: number;
  title?: string;
  icon?: string | null;
  /** The description of a server's channel. */
  about?: string;
  /** 0 to 7 */
  color?: number;
  general?: boolean;
  /** Only administrators can write. */
  closed?: boolean;
  pinned?: boolean;
  muted?: boolean;
  can_send?: boolean;
  can_pin?: boolean;
  /** Whether the user's "@all" notifies everybody. Only on servers. */
  can_call_all?: boolean;
  created_by?: number;
  unread?: number;
  last_read_id?: number;
  last_message?: Message | null;
}
