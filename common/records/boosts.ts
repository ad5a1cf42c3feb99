import type { Chat, Face, UserProfile } from '../types';

/** What collects votes: a group or channel, or a bot, by its id. */
export type Target = 'chat' | 'bot';

/** Something that a level unlocks. */
export interface BoostPerk {
  key: string;
  level: number;
  title: string;
  text: string;
}

/** The level of a chat or bot, and the reader's part in it. */
export interface BoostStatus {
  /** 0 before the first. */
  level: number;
  votes: number;
  /** The votes at which this level began, and at which the next one begins: 0 at the highest. */
  prev: number;
  next?: number;
  /** The reader's free votes: how many there are, and how many are given, to whomever. */
  slots: number;
  used: number;
  /** The reader's votes here, free and bought ones. */
  my_votes: number;
  my_paid?: number;
  /** How votes are sold: rubles for one, for how many days (0 is for ever), and how many at once. */
  buy?: { price: number; days?: number; most?: number; mark?: string };
  premium: boolean;
  perks: BoostPerk[];
  /** The votes that each level takes. */
  levels: number[];
}

/** Where votes of the user are: free ones, which they can take back, or bought ones. */
export interface MyBoost extends Face {
  type: Target;
  id: number;
  title: string;
  level: number;
  votes: number;
  bought?: boolean;
  /** When bought ones end, if they do. */
  until?: number;
}

export interface MyBoosts {
  list: MyBoost[];
  /** The user's free votes. */
  slots: number;
}

/** What the caller knows of a chat or bot: how it is drawn, and whether the user may dress it up. */
export type BoostTarget = Face & Partial<Pick<Chat, 'role' | 'my_rights' | 'wallpaper'> & Pick<UserProfile, 'my_bot' | 'bot_owner'>>;
