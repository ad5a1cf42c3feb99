import type { AdminRight, GroupRight } from '../chats/rights';
import type { Message } from './messages';
import type { ActivityStatus, Face, User } from './people';

export type ChatType = 'private' | 'group' | 'channel' | 'secret';

export type ChatRole = 'owner' | 'admin' | 'member';

/** What somebody may do, by the key of the right: 1 for what is allowed. A missing one counts as 0. */
export type RightMap = Record<string, 0 | 1>;

export interface ChatMember extends User {
  role?: ChatRole;
  admin_title?: string | null;
  /** Of an administrator. */
  rights?: RightMap | null;
  /** The one role of a member of a group. */
  role_id?: number | null;
  /** The roles of a member of a server. */
  role_ids?: number[];
  /** What they are called on this server. */
  nick?: string | null;
}

/** A badge that also gives rights. The most senior one has the lowest position. */
export interface Role {
  id: number;
  name: string;
  color?: string;
  icon?: string | null;
  position?: number;
}

/** Everybody talks, or comes and goes as in a room, or watches one host. */
export type CallMode = 'call' | 'room' | 'stream';

/** Somebody in a call, as those see them who look in from outside. */
export interface CallParticipant extends User {
  speaking?: boolean;
  muted?: boolean;
  /** They hear nobody. */
  deaf?: boolean;
  video?: boolean;
  /** They show their screen. */
  screen?: boolean;
  /** They record what everybody says. */
  recording?: boolean;
  /** The others are lowered while they talk. */
  prio?: boolean;
  activity?: ActivityStatus | null;
}

/** A video that everybody in a call watches at the same time. */
export interface WatchState {
  /** Another one for each video that was started. */
  id: string;
  kind: 'yt' | 'file';
  /** The video's id on its site, or the address of the file. */
  src: string;
  title: string;
  playing: boolean;
  /** Where it was, in seconds, at a moment of the service's clock, in ms. */
  pos: number;
  at: number;
  rate?: number;
}

/** The call that runs in a chat. */
export interface ActiveCall {
  mode?: CallMode;
  count: number;
  participants: CallParticipant[];
  /** Who is seen and heard in a stream. */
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
  /** What the user may do as an administrator, or by their roles; null for an ordinary member. */
  my_rights?: Partial<Record<AdminRight, 0 | 1>> | null;
  /** What every member may do. */
  perms?: RightMap | null;
  /** Of the same, what the user may do, whether everybody may, or only they by a role or rank. */
  my_perms?: Partial<Record<GroupRight, 0 | 1>>;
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
  /** Another number each time that messages have got other ids, because a history came in before them. */
  renumbered?: number;

  /** A larger number stands higher; `true` counts as 1. */
  pinned?: boolean | number;
  archived?: boolean;
  hidden?: boolean;
  locked?: boolean;
  muted?: boolean;
  muted_topics?: number[];

  pinned_message?: Message | null;
  /** What is pinned in the topics of a forum, all but the general one. */
  topic_pins?: Message[];
  /** Why the user can't write anywhere in this group; `until`, where that ends by itself. A time-out is told by itself. */
  cant_write?: { why: string; until?: number } | null;
  /** Auto-delete timer in seconds, 0 when off. */
  ttl?: number;
  /** The last message that was there before the timer: it and the older ones stay. */
  ttl_after?: number | null;
  theme?: string | null;
  wallpaper?: string | null;
  i_blocked?: boolean;
  write_restricted?: boolean;
  /** Monthly price of a paid channel in rubles. */
  sub_price?: number | null;
  /** The mark of that offer. */
  sub_mark?: string;
  slow_mode?: number;
  voice_room?: boolean;
  voice_sounds?: boolean;
  change_nick?: boolean;
  web_preview?: boolean;
  website?: string | null;
  /** How many people wait to be let in. Only those who decide are told. */
  join_requests?: number;
  invite_link?: string | null;
  level?: number;
  /** Null while nobody talks there. */
  active_call?: ActiveCall | null;
}

export interface Topic {
  /** 0 is the general topic. */
  id: number;
  title?: string;
  icon?: string | null;
  /** What a server's channel is for. */
  about?: string;
  /** 0 to 7 */
  color?: number;
  general?: boolean;
  /** Only administrators may write. */
  closed?: boolean;
  pinned?: boolean;
  muted?: boolean;
  can_send?: boolean;
  can_pin?: boolean;
  /** Whether "@all" reaches everybody when the user writes it. Only servers decide that. */
  can_call_all?: boolean;
  created_by?: number;
  unread?: number;
  last_read_id?: number;
  last_message?: Message | null;
}
