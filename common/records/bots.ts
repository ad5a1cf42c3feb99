import type { BotCommand, BotMenu, Face, User } from '../types';

/** A bot, as its owner sees and edits it. */
export interface Bot extends Face {
  id: number;
  name: string;
  username: string;
  /** The key to the bot API: whoever has it controls the bot. */
  token: string;
  /** The picture at the top of the profile, 16:7. */
  cover: string | null;
  /** How many people have written to the bot. */
  users: number;
  /** Updates that the bot hasn't fetched yet. */
  pending_updates: number;
  /** Shown before people start the bot. */
  description: string;
  /** Shown in the profile. */
  about: string;
  commands: BotCommand[];
  menu: BotMenu | null;
  /** The address of the bot's site on this service, if it has one. */
  site: string;
  inline: boolean;
  inline_placeholder: string;
  /** Where updates are sent. Without it, the bot fetches them. */
  webhook: string;
}

/** The body of PATCH /api/mybots/:id, with one kind of change at a time. */
export interface BotChange
  extends Partial<Pick<Bot, 'name' | 'description' | 'about' | 'webhook' | 'inline_placeholder' | 'inline' | 'cover'>> {
  avatar?: string;
  commands?: BotCommand[];
  menu?: { text: string; url: string } | null;
}

export interface MyBots {
  bots: Bot[];
  /** How many bots the user can have. */
  limit: number;
}

/** Whether a username is free, or why not. */
export interface LoginCheck {
  ok: boolean;
  error?: string;
}

export interface WebhookTest {
  ok: boolean;
  status?: number;
  /** The response time. */
  ms?: number;
  error?: string;
}

/** A bot in search results. */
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
  /** How many people a broadcast reaches. */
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
  /** `interrupted`: the service was restarted during the broadcast. */
  status: 'running' | 'done' | 'cancelled' | 'interrupted';
  sent: number;
  total: number;
  skipped: number;
  created_at: number;
}

declare module '../types' {
  interface Chat {
    created_at?: number;
    /** The user's own title as owner or administrator. */
    admin_title?: string | null;
  }
  interface ServerFrames {
    /** The user's own bots have changed. */
    mybots: Record<string, never>;
  }
}
