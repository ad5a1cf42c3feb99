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

export type FolderRule = 'private' | 'group' | 'channel' | 'bot' | 'unread';

export interface Folder {
  id: string;
  name: string;
  emoji?: string;
  chats: number[];
  types: FolderRule[];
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

export interface FriendLists {
  friends: User[];
  incoming: User[];
  outgoing: User[];
}
