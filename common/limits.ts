/** Limits that client and service share. */

/** The most of something that people can have, without and with the subscription. */
const LIMITS = { pinned: [5, 10], folders: [3, 20], reactions: [1, 3] } as const;

export type Limited = keyof typeof LIMITS;

export const mostOf = (what: Limited, premium?: boolean): number => LIMITS[what][premium ? 1 : 0];

/** Limits that are the same for everybody. */
export const MOST_OF = {
  /** Options of a poll, and items of a checklist. */
  answers: 10,
  items: 50,
  /** Pictures and files in a post. */
  attachments: 10,
  /** Screenshots in a bug report. */
  shots: 6,
  /** Games by which a server can be found. */
  games: 10,
  /** Winners of one giveaway. */
  winners: 100,
  /** Messages forwarded at once. */
  forwarded: 100,
  /** Items in a single request. */
  emojiAsked: 200,
  contactsAsked: 3000,
} as const;

/** Items on a page of a list. A shorter page is the last one. */
export const PER_PAGE = { found: 50, people: 60, posts: 50, shared: 100, audit: 60, requests: 50, history: 100 } as const;

/** The most characters of a text. */
export const LENGTHS = {
  // A username, without the at sign.
  name: 32,
  // An emoji as an icon, or in a search for stickers.
  emoji: 8,
  // Groups, channels, servers and bots.
  title: 80,
  about: 500,
  channel: 60,
  channelAbout: 200,
  category: 40,
  topic: 128,
  welcome: 1000,
  rules: 4000,
  event: 100,
  eventAbout: 2000,
  game: 40,
  role: 32,
  rank: 24,
  invite: 40,
  bot: 64,
  command: 256,
  menu: 24,
  // The profile of a bot.
  botAbout: 300,
  webAddress: 500,
  inlineHint: 64,
  // What people write about themselves and others.
  email: 254,
  realName: 40,
  // First and last name together, from the sign-up.
  fullName: 81,
  nick: 32,
  bio: 300,
  activity: 64,
  city: 60,
  label: 64,
  note: 300,
  folder: 24,
  savedFolder: 40,
  theme: 40,
  reminder: 200,
  voiceStatus: 100,
  passkey: 60,
  chatCode: 16,
  // A track's title or artist.
  track: 200,
  playlist: 100,
  reason: 200,
  report: 500,
  bug: 4000,
  // Messages, posts and comments.
  quote: 500,
  question: 300,
  answer: 100,
  explanation: 500,
  checklist: 200,
  item: 200,
  message: 10_000,
  live: 300,
  post: 5000,
  comment: 2000,
  giveaway: 100,
  // Money, gifts and sticker packs.
  payment: 200,
  card: 32,
  holder: 80,
  gift: 40,
  caption: 200,
  offer: 300,
  goal: 120,
  goalAbout: 1000,
  pack: 64,
  packAbout: 300,
  // Texts of the staff.
  broadcast: 4000,
  reply: 4000,
  changelog: 3000,
  version: 40,
  badge: 30,
} as const;

const MB = 1024 * 1024;
/** In bytes. `face`: avatars, covers and icons. `look`: videos in a profile. `history`: an exported chat. */
export const LARGEST_FILE = { face: 15 * MB, look: 30 * MB, history: 200 * MB } as const;

/** How long a call rings, in ms: for one person, and for a group. */
export const RINGS_FOR = { one: 45_000, many: 30_000 } as const;
/** How many ms somebody can be offline without losing their place in a call. */
export const LINE_KEPT = 20_000;

/** How many ms codes are valid: mailed ones, and QR codes for signing in. */
export const CODE_LIVES = 15 * 60_000;
export const QR_LIVES = 120_000;

/** The lowest price at which a chat can be sold, in rubles. */
export const LEAST_OFFER = 10;
