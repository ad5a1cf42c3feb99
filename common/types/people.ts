import type { AccountSwitch } from '../people/switches';
import type { PostPicture } from './posts';

/** What avatars, badges and names need. Users and chats both have it. */
export interface Face {
  id?: number;
  name?: string;
  title?: string;
  avatar?: string | null;
  avatar_video?: string | null;
  /** The gradient behind the initials, 0 to 7. */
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
  /** Banned by the staff. */
  banned?: boolean;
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

/** Things for which people choose who may see or do them. */
export type PrivacyRule =
  'avatar' | 'posts' | 'music' | 'gifts' | 'birthday' | 'friends' | 'last_seen' | 'messages' | 'calls' | 'groups' | 'forwards' | 'discover';

export type Audience = 'all' | 'contacts' | 'friends' | 'nobody';

/** Missing rules have their default. */
export interface PrivacySettings extends Partial<Record<PrivacyRule, Audience>>, Partial<Record<AccountSwitch, boolean>> {
  /** Ids of people whom a rule always allows, or never. */
  exc?: Partial<Record<PrivacyRule, { allow: number[]; deny: number[] }>>;
  /** When the rule for messages was set: whoever the user has written to since may answer. */
  messages_since?: number;
}

/** What somebody is doing: "Играет в …". */
export interface ActivityStatus {
  kind: 'play' | 'listen' | 'watch' | 'stream' | 'custom';
  name: string;
  /** Detected, not typed. */
  auto?: boolean;
}

/** The signed-in user. */
export interface Me extends User {
  /** Sent with the next sign-in, to show that the account was on this device before. */
  device_mark?: string;
  email?: string | null;
  email_verified?: boolean;
  twofa?: boolean;
  chatlock?: boolean;
  /** Whether the service can translate texts and transcribe recordings. */
  translates?: boolean;
  transcribes?: boolean;
  folders?: Folder[];
  premium_until?: number | null;
  is_admin?: boolean;
  staff_role?: string | null;
  privacy?: PrivacySettings;
  mail_required?: boolean;
  earn_asked?: boolean;
  gender?: 'm' | 'f' | null;
  /** "YYYY-MM-DD" */
  birth_date?: string | null;
  city?: string | null;
  activity?: ActivityStatus | null;
  premium_profile?: PremiumProfile | null;
}

/** Looks for subscribers. They are stored beyond the subscription, but not shown. */
export interface PremiumProfile {
  /** Videos in place of the avatar and the cover. */
  avatar_video?: string | null;
  cover_video?: string | null;
  profile_theme?: string | null;
  emoji_status?: string | null;
}

/** `incoming`: they have sent the reader a request. `outgoing`: the reader has sent one. */
export type Friendship = 'friends' | 'incoming' | 'outgoing';

/** A person's page, as far as this reader can see it. */
export interface UserProfile extends User {
  /** Missing counts are 0, hidden ones null. */
  stats?: Partial<Record<'friends' | 'posts' | 'photos' | 'videos' | 'gifts' | 'music', number | null>>;
  blocked_me?: boolean;
  i_blocked?: boolean;
  /** The reader sees neither counts nor tabs. */
  closed?: boolean;
  /** The sections that the owner hides from others. */
  hidden?: Partial<Record<'posts' | 'music' | 'gifts', boolean>>;
  friend?: Friendship | null;
  cover?: string | null;
  cover_video?: string | null;
  /** A key of `PROFILE_THEMES`. */
  profile_theme?: string | null;
  bot_level?: number;
  my_bot?: boolean;
  bot_owner?: number;
  /** They are in the reader's contacts, and `name` is the label there. */
  contact?: boolean;
  real_name?: string | null;
  contact_note?: string | null;
  city?: string | null;
  /** "YYYY-MM-DD", or "--MM-DD" without the year. */
  birthday?: string | null;
  bday_today?: boolean;
  /** Common friends. */
  mutual?: User[];
  photos?: PostPicture[];
  videos?: PostPicture[];
}

export interface FriendLists {
  friends: User[];
  incoming: User[];
  outgoing: User[];
}

/** A person in search results. */
export interface PersonResult extends User {
  friend?: Friendship | null;
  /** "YYYY-MM-DD", or "--MM-DD" if the year is hidden. */
  birthday?: string | null;
  bday_today?: boolean;
  city?: string | null;
  /** The number of common friends. */
  mutual?: number;
}

/** Somebody in the user's contacts. */
export interface ContactEntry {
  user: User & Pick<UserProfile, 'friend' | 'real_name'>;
  name: string;
  note: string;
}

/** Which people of a phone book are here, by the hashes sent. */
export interface DiscoverAnswer {
  found: { user: ContactEntry['user']; hash: string; contact: boolean }[];
}

/** The user's phone number, and whether the service can send codes to a new one. */
export interface OwnPhone {
  phone: string | null;
  sms: boolean;
}
