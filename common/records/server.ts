import type { ActiveCall, ActivityStatus, Chat, ChatRole, RightMap, Role, Topic, User } from '../types';

/** A server is a group whose topics are channels, in categories. These are its records. */

export type ChannelKind = 'text' | 'voice' | 'video' | 'announce';

/** Rights that a channel gives or takes, whatever one may do elsewhere on the server. None stands in both lists. */
export interface Overwrite {
  allow: string[];
  deny: string[];
}

/** A role outweighs everybody, a person outweighs the roles. */
export interface Overwrites {
  everyone: Overwrite;
  /** By the role's or person's id. */
  roles: Record<string, Overwrite>;
  users: Record<string, Overwrite>;
}

export interface ServerChannel extends Topic {
  title: string;
  kind?: ChannelKind;
  /** The name of its category. */
  category: string | null;
  /** Its place on the whole server, from 1. */
  position: number;
  /** Seconds between two messages of a member. */
  slowmode?: number;
  /** The most participants of a voice channel, 0 for any number. */
  user_limit?: number;
  nsfw?: boolean;
  /** Its own set; null follows the category. */
  overwrites: Overwrites | null;
  /** Only chosen roles see it. */
  private?: boolean;
  /** False is denied, a missing one allowed. */
  can_connect?: boolean;
  can_stream?: boolean;
  can_video?: boolean;
  can_vad?: boolean;
  /** Only true allows. */
  can_status?: boolean;
  voice_status?: string;
  voice?: ActiveCall | null;
}

/** What the user may do on a server. */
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
  /** The names, in their order. A name is the category's key. */
  categories: string[];
  channels: ServerChannel[];
  roles: Role[];
  /** By the name of the category. */
  category_overwrites: Record<string, Overwrites>;
  online: number;
  members_count: number;
  events: { count: number; live: { id: number; title: string } | null };
  rules?: Pick<ServerRules, 'welcome' | 'text' | 'image'> | null;
  /** The user sees no channel before they accept the rules. */
  rules_pending?: boolean;
  catalog: { listed: boolean };
}

/** What a save of the order brings: channels that it leaves out stay where they are. */
export interface Layout {
  categories: string[];
  channels?: Pick<ServerChannel, 'id' | 'category' | 'position'>[];
  /** What its sender has made it of: the rest stays as others have put it since. */
  seen?: { categories: string[]; channels: Pick<ServerChannel, 'id' | 'category'>[] };
}

export interface ServerRules {
  enabled: boolean;
  /** Newcomers see nothing before they accept. */
  require: boolean;
  welcome: string;
  text: string;
  image: string | null;
}

/** Everything that can be allowed on a server, with its words. */
export interface ServerPerms {
  perms: Record<string, string>;
  hints: Record<string, string>;
  groups: [title: string, keys: string[]][];
  /** Those that channels and categories can overwrite. */
  channel_keys: string[];
  /** Those that the user has: they give and take no others. */
  own?: string[];
  roles: Role[];
  everyone: RightMap;
  /** What each level asks of newcomers who want to write. */
  verify_levels: string[];
  verification: number;
  afk_channel: number | null;
  /** Minutes. */
  afk_timeout: number | null;
}

export interface PermsCheck {
  perms: Record<string, boolean>;
  topic?: { title: string } | null;
}

export interface ServerMember extends User {
  /** Their own name, where `name` is the one of this server. */
  real_name?: string | null;
  role?: ChatRole;
  role_color?: string | null;
  role_icon?: string | null;
  activity?: ActivityStatus | null;
  /** What they are called as an owner or administrator. */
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
    /** The parts of a thing that are others now. */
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
  /** Sites that may be linked all the same. */
  link_allow: string[];
  /** The most mentions in one message, 0 for any number. */
  mentions: number;
  /** For how many minutes whoever offends may not write. */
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
    /** Something about the events of a server has changed. */
    'server:events': { chat_id: number };
    /** Somebody who keeps order on a server has done something there; whoever may do so, too, is told. */
    'server:kept': { chat_id: number };
    'user:activity': { user_id: number; activity: ActivityStatus | null };
    /** The moderation has stopped a message; those who keep order are told. */
    automod: { chat_id: number; user: string; reason: string };
  }
}
