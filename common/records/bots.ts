import type { BotCommand, BotMenu, Face, User } from '../types';

/** A bot as its owner sees and edits it. */
export interface Bot extends Face {
  id: number;
  name: string;
  username: string;
  /** Opens the service's interface for bots. Whoever has it is the bot. */
  token: string;
  /** The picture above its profile, 16:7. */
  cover: string | null;
  /** How many people have written to it. */
  users: number;
  /** What it hasn't fetched yet. */
  pending_updates: number;
  /** What it can do: people read it before they begin. */
  description: string;
  /** What its profile says. */
  about: string;
  commands: BotCommand[];
  menu: BotMenu | null;
  /** The address of its own site, if the service keeps one for it. */
  site: string;
  inline: boolean;
  inline_placeholder: string;
  /** Where the service sends what the bot hears. Without it the bot asks by itself. */
  webhook: string;
}

/** The body of PATCH /api/mybots/:id: one kind of change at a time. */
export interface BotChange
  extends Partial<Pick<Bot, 'name' | 'description' | 'about' | 'webhook' | 'inline_placeholder' | 'inline' | 'cover'>> {
  avatar?: string;
  commands?: BotCommand[];
  menu?: { text: string; url: string } | null;
}

export interface MyBots {
  bots: Bot[];
  /** How many one may have. */
  limit: number;
}

/** Whether a login can be had, or why not. */
export interface LoginCheck {
  ok: boolean;
  error?: string;
}

export interface WebhookTest {
  ok: boolean;
  status?: number;
  /** How long it took to answer. */
  ms?: number;
  error?: string;
}

/** A bot that a search has found. */
export interface FoundBot extends User {
  my_bot?: boolean;
}

export interface BotDay {
  /** YYYY-MM-DD, in Moscow. */
  day: string;
  active: number;
  new: number;
  messages: number;
}

export interface BotStats {
  total: number;
  today: number;
  /** Whom a broadcast reaches. */
  reachable: number;
  blocked: number;
  dau_avg_7: number;
  dau_avg_30: number;
  wau: number;
  mau: number;
  new_30: number;
  messages_30: number;
  /** The oldest day first. */
  series: BotDay[];
}

export interface BotBroadcast {
  id: number;
  text: string;
  /** Interrupted: the service was started anew meanwhile. */
  status: 'running' | 'done' | 'cancelled' | 'interrupted';
  sent: number;
  total: number;
  skipped: number;
  created_at: number;
}

declare module '../types' {
  interface Chat {
    created_at?: number;
    /** What the user is called there as its owner or an administrator. */
    admin_title?: string | null;
  }
  interface ServerFrames {
    /** The user's own bots have changed. */
    mybots: Record<string, never>;
  }
}
