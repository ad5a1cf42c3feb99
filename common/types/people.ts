import type { SWITCHES } from '../people/switches';
import type { PostPicture } from './posts';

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
  /** The staff keeps them out of the service. */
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

/** What each person decides who may see or do. */
export type PrivacyRule =
  'avatar' | 'posts' | 'music' | 'gifts' | 'birthday' | 'friends' | 'last_seen' | 'messages' | 'calls' | 'groups' | 'forwards' | 'discover';

export type Audience = 'all' | 'contacts' | 'friends' | 'nobody';

/** A rule that isn't there stands as it does for everybody. */
export interface PrivacySettings extends Partial<Record<PrivacyRule, Audience>>, Partial<Record<(typeof SWITCHES)[number], boolean>> {
  /** Ids of those whom a rule always allows, or never. */
  exc?: Partial<Record<PrivacyRule, { allow: number[]; deny: number[] }>>;
  /** When it was chosen whose messages are welcome: whoever was written to since may answer. */
  messages_since?: number;
}

/** What somebody is doing at the moment: "Играет в …". */
export interface ActivityStatus {
  kind: 'play' | 'listen' | 'watch' | 'stream' | 'custom';
  name: string;
  /** It was found out, not chosen. */
  auto?: boolean;
}

/** The signed-in user. */
export interface Me extends User {
  /** Shows at the next sign-in that the account was on this device before. */
  device_mark?: string;
  email?: string | null;
  email_verified?: boolean;
  twofa?: boolean;
  chatlock?: boolean;
  /** Whether the service can translate texts, and write down what recordings say. */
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

/** What a subscriber has dressed their profile in. It is kept when the subscription ends, and nobody sees it then. */
export interface PremiumProfile {
  /** Videos in the place of the avatar, and above the profile. */
  avatar_video?: string | null;
  cover_video?: string | null;
  profile_theme?: string | null;
  emoji_status?: string | null;
}

/** How somebody stands to the reader: `incoming` has asked them, `outgoing` was asked. */
export type Friendship = 'friends' | 'incoming' | 'outgoing';

/** What a person's page shows, as far as this reader may see it. */
export interface UserProfile extends User {
  /** A missing one counts as 0, null is hidden. */
  stats?: Partial<Record<'friends' | 'posts' | 'photos' | 'videos' | 'gifts' | 'music', number | null>>;
  blocked_me?: boolean;
  i_blocked?: boolean;
  /** The reader sees neither counts nor tabs. */
  closed?: boolean;
  /** The sections that the person hides from others. */
  hidden?: Partial<Record<'posts' | 'music' | 'gifts', boolean>>;
  friend?: Friendship | null;
  cover?: string | null;
  cover_video?: string | null;
  /** A key of the colour themes that come with the subscription. */
  profile_theme?: string | null;
  bot_level?: number;
  my_bot?: boolean;
  bot_owner?: number;
  /** The reader keeps them as a contact, and `name` is the reader's own name for them. */
  contact?: boolean;
  real_name?: string | null;
  contact_note?: string | null;
  city?: string | null;
  /** "YYYY-MM-DD", or "--MM-DD" without the year. */
  birthday?: string | null;
  bday_today?: boolean;
  /** Friends of both. */
  mutual?: User[];
  photos?: PostPicture[];
  videos?: PostPicture[];
}

export interface FriendLists {
  friends: User[];
  incoming: User[];
  outgoing: User[];
}

/** Somebody whom the search for people has found. */
export interface PersonResult extends User {
  friend?: Friendship | null;
  /** "YYYY-MM-DD", or "--MM-DD" where the year stays hidden. */
  birthday?: string | null;
  bday_today?: boolean;
  city?: string | null;
  /** How many friends they share with the reader. */
  mutual?: number;
}

/** Somebody whom the user keeps under a name of their own. */
export interface ContactEntry {
  user: User & Pick<UserProfile, 'friend' | 'real_name'>;
  name: string;
  note: string;
}

/** Who of a phone book is here, by the hashes that were sent. */
export interface DiscoverAnswer {
  found: { user: ContactEntry['user']; hash: string; contact: boolean }[];
}

/** The phone number that the user has bound, and whether the service can send a code to another one. */
export interface OwnPhone {
  phone: string | null;
  sms: boolean;
}
