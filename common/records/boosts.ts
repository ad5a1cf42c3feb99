import type { Chat, Face, UserProfile } from '../types';

/** What people can vote for. */
export type Target = 'chat' | 'bot';

/** A feature that a level unlocks. */
export interface BoostPerk {
  key: string;
  level: number;
  title: string;
  text: string;
}

/** The level of a chat or bot, and the reader's votes for it. */
export interface BoostStatus {
  /** 0 before the first level. */
  level: number;
  votes: number;
  /** The votes at which this level began, and those for the next one. No `next` at the highest level. */
  prev: number;
  next?: number;
  /** The reader's free votes: all, and those already given to any chat or bot. */
  slots: number;
  used: number;
  /** The reader's votes here, and how many of them were bought. */
  my_votes: number;
  my_paid?: number;
  /** Bought votes: rubles for one, the days that it lasts (0 is forever), and the most at once. */
  buy?: { price: number; days?: number; most?: number; mark?: string };
  premium: boolean;
  perks: BoostPerk[];
  /** The votes that each level needs. */
  levels: number[];
}

/** The user's votes for one chat or bot. Free ones can be taken back, bought ones can't. */
export interface MyBoost extends Face {
  type: Target;
  id: number;
  title: string;
  level: number;
  votes: number;
  bought?: boolean;
  /** When bought votes end. */
  until?: number;
}

export interface MyBoosts {
  list: MyBoost[];
  /** The user's free votes. */
  slots: number;
}

/** A chat or bot, as the page that opens its level knows it. */
export type BoostTarget = Face & Partial<Pick<Chat, 'role' | 'my_rights' | 'wallpaper'> & Pick<UserProfile, 'my_bot' | 'bot_owner'>>;
