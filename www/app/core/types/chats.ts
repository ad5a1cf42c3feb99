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
