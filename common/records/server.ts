import type { ActiveCall, ActivityStatus, Chat, ChatRole, RightMap, Role, Topic, User } from '../types';

/** Records of servers. A server is a group whose topics are channels. */

export type ChannelKind = 'text' | 'voice' | 'video' | 'announce';

/** Exceptions for a channel: rights that it gives or denies. No right stands in both lists. */
export interface Overwrite {
  allow: string[];
  deny: string[];
}

/** Exceptions by whom they are for. A role's are stronger than those for everybody, a person's are stronger than a role's. */
export interface Overwrites {
  everyone: Overwrite;
  /** By the id of the role or person. */
  roles: Record<string, Overwrite>;
  users: Record<string, Overwrite>;
}

export interface ServerChannel extends Topic {
  title: string;
  kind?: ChannelKind;
  /** The name of its category. */
  category: string | null;
  /** Its position on the whole server, from 1. */
  position: number;
  /** Seconds that a member waits between two messages. */
  slowmode?: number;
  /** The most participants of a voice channel, 0 for no limit. */
  user_limit?: number;
  nsfw?: boolean;
  /** Null: the exceptions of its category apply. */
  overwrites: Overwrites | null;
  /** Only some roles can see it. */
  private?: boolean;
  /** Rights of the user. If missing, these are allowed. */
  can_connect?: boolean;
  can_stream?: boolean;
  can_video?: boolean;
  can_vad?: boolean;
  /** If missing, this is denied. */
  can_status?: boolean;
  voice_status?: string;
  voice?: ActiveCall | null;
}

/** The user's rights on a server. */
export type ServerFlags = Partial<
  Record<
    | 'can_manage'
    | 'can_channels'
    | 'can_roles'
    | 'can_audit'
    | 'can_mute'
    | 'can_deafen'
    | 'can_move'
    | 'can_nicks'
    | 'can_kick'
    | 'can_ban'
    | 'can_timeout'
    | 'is_staff',
    boolean
  >
>;

export interface ServerData extends ServerFlags {
  chat: Chat;
  /** Their names in order. The name is also the key. */
  categories: string[];
  channels: ServerChannel[];
  roles: Role[];
  /** By the name of the category. */
  category_overwrites: Record<string, Overwrites>;
  online: number;
  members_count: number;
  events: { count: number; live: { id: number; title: string } | null };
  rules?: Pick<ServerRules, 'welcome' | 'text' | 'image'> | null;
  /** The user sees no channels until they accept the rules. */
  rules_pending?: boolean;
  catalog: { listed: boolean };
}

/** A new order of categories and channels. Channels that are left out stay where they are. */
export interface Layout {
  categories: string[];
  channels?: Pick<ServerChannel, 'id' | 'category' | 'position'>[];
  /** The order before the change: what its sender didn't move stays where others have put it. */
  seen?: { categories: string[]; channels: Pick<ServerChannel, 'id' | 'category'>[] };
}

export interface ServerRules {
  enabled: boolean;
  /** Newcomers see nothing until they accept. */
  require: boolean;
  welcome: string;
  text: string;
  image: string | null;
}

/** All rights on a server, with their names and hints. */
export interface ServerPerms {
  perms: Record<string, string>;
  hints: Record<string, string>;
  groups: [title: string, keys: string[]][];
  /** Those that channels and categories can give or deny. */
  channel_keys: string[];
  /** Those that the user has: they can't give or take others. */
  own?: string[];
  roles: Role[];
  everyone: RightMap;
  /** What newcomers need before they can write, by level. */
  verify_levels: string[];
  verification: number;
  afk_channel: number | null;
  /** In minutes. */
  afk_timeout: number | null;
}

export interface PermsCheck {
  perms: Record<string, boolean>;
  topic?: { title: string } | null;
}

export interface ServerMember extends User {
  /** Their own name, if `name` is their nickname here. */
  real_name?: string | null;
  role?: ChatRole;
  role_color?: string | null;
  role_icon?: string | null;
  activity?: ActivityStatus | null;
  /** Their title as owner or administrator. */
  title?: string;
  /** The ids of their roles. */
  roles: number[];
}

export interface MemberGroup {
  title: string;
  color?: string | null;
  icon?: string | null;
  members: ServerMember[];
}

export interface ServerMembers {
  groups: MemberGroup[];
  roles: Role[];
  can_manage: boolean;
}

export interface ServerEvent {
  id: number;
  title: string;
  description: string;
  starts_at: number;
  ends_at: number | null;
  live: boolean;
  cover: string | null;
  channel: { id: number; kind: ChannelKind; title: string } | null;
  place: string;
  interested: number;
  going: boolean;
  mine: boolean;
}

export interface ServerEvents {
  events: ServerEvent[];
  can_create: boolean;
}

export interface AuditEntry {
  id: number;
  action: string;
  text: string;
  actor: User | null;
  target_user: { id: number; name: string } | null;
  target: string | null;
  details: {
    reason?: string;
    text?: string;
    minutes?: number;
    roles?: string[];
    count?: number;
    nick?: string | null;
    seconds?: number;
    /** The names of the changed settings. */
    changed?: string[];
  };
  created_at: number;
}

export type Switch = 0 | 1;

export interface Automod {
  enabled: Switch;
  links: Switch;
  invites: Switch;
  caps: Switch;
  spam: Switch;
  notify: Switch;
  words: string[];
  /** Sites that may be linked. */
  link_allow: string[];
  /** The most mentions in a message, 0 for no limit. */
  mentions: number;
  /** For how many minutes somebody is silenced after breaking a rule. */
  timeout: number;
  exempt_roles: number[];
}

export interface ServerEmoji {
  id: number;
  name: string;
  url: string;
  kind?: string;
  preview?: string;
}

export interface ServerEmojiSet {
  items: ServerEmoji[];
  max: number;
  can_manage: boolean;
}

export interface CatalogServer extends Pick<Chat, 'id' | 'title' | 'description' | 'avatar' | 'color' | 'banner' | 'verified'> {
  games: string[];
  tags: string[];
  online: number;
  members: number;
  in_voice: number;
  joined: boolean;
}

export interface CatalogAnswer {
  servers: CatalogServer[];
  games: string[];
  topics: string[];
}

export interface CatalogListing {
  listed: boolean;
  games: string[];
  tags: string[];
  games_list: string[];
  topics: string[];
  is_public: boolean;
  username: string | null;
}

declare module '../types' {
  interface ServerFrames {
    /** The events of a server have changed. */
    'server:events': { chat_id: number };
    /** A moderator or administrator has changed something on a server. Sent to the others. */
    'server:kept': { chat_id: number };
    'user:activity': { user_id: number; activity: ActivityStatus | null };
    /** Automatic moderation has stopped a message. Sent to moderators. */
    automod: { chat_id: number; user: string; reason: string };
  }
}
