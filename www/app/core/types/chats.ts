import type { Message } from './messages';
import type { Face, User } from './people';

export type ChatType = 'private' | 'group' | 'channel' | 'secret';

export type ChatRole = 'owner' | 'admin' | 'member';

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
  /** The others are lowered while they talk. */
  prio?: boolean;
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
  my_rights?: Record<string, boolean> | null;
  /** What members may do: `start_calls` and others. */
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
  /** Null while nobody talks there. */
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
