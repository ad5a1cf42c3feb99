/** The numbers to which client and service hold alike. */

/** How many of something people can have, without the subscription and with it. */
const LIMITS = { pinned: [5, 10], folders: [3, 20], reactions: [1, 3] } as const;

export type Limited = keyof typeof LIMITS;

export const mostOf = (what: Limited, premium?: boolean): number => LIMITS[what][premium ? 1 : 0];

/** How many there are at most of what doesn't depend on it. */
export const MOST_OF = {
  /** In a poll, and in a list of things to do. */
  answers: 10,
  items: 50,
  /** Pictures and files of a post. */
  attachments: 10,
  /** Pictures of a fault that somebody reports. */
  shots: 6,
  /** By which a server is found. */
  games: 10,
  /** Of one giveaway. */
  winners: 100,
  /** Messages that are passed on together. */
  forwarded: 100,
  /** What one request may ask for. */
  emojiAsked: 200,
  contactsAsked: 3000,
} as const;

/** How many a list gives at once. When fewer come, there are no more. */
export const PER_PAGE = { found: 50, people: 60, posts: 50, shared: 100, audit: 60, requests: 50, history: 100 } as const;

/** How many characters a text may have. */
export const LENGTHS = {
  // A public name, of whomever or whatever, without the at sign.
  name: 32,
  // An emoji that stands for something, as a role's icon or in a search for stickers.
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
  // In the profile of a bot.
  botAbout: 300,
  webAddress: 500,
  inlineHint: 64,
  // What people write about themselves and others.
  email: 254,
  realName: 40,
  // First and last name, as people give them when they sign up.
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
  // The name of a track or its artist.
  track: 200,
  playlist: 100,
  reason: 200,
  report: 500,
  bug: 4000,
  // In a conversation, and under posts.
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
  // With money, gifts and packs of stickers.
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
  // What the staff tells everybody, and those who have asked it.
  broadcast: 4000,
  reply: 4000,
  changelog: 3000,
  version: 40,
  badge: 30,
} as const;

const MB = 1024 * 1024;
/** In bytes: what stands for somebody or something, or above their page; a video of one's own profile; a history from elsewhere. */
export const LARGEST_FILE = { face: 15 * MB, look: 30 * MB, history: 200 * MB } as const;

/** For how many ms a call rings, with one other person and with many. */
export const RINGS_FOR = { one: 45_000, many: 30_000 } as const;
/** For how many ms a lost line keeps its place in a call. */
export const LINE_KEPT = 20_000;

/** For how many ms codes are good: those that are mailed, and those that another device reads. */
export const CODE_LIVES = 15 * 60_000;
export const QR_LIVES = 120_000;

/** The lowest price of a chat, in rubles. */
export const LEAST_OFFER = 10;
