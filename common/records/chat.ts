import type { BotMenu, User } from '../types';

/** One of the things that a bot found for the words after its name. */
export interface InlineResult {
  id: string;
  /** "article" is a text; the others are media. */
  type: string;
  thumb?: string;
  title?: string;
  description?: string;
  preview?: string;
}

export interface InlineAnswer {
  bot: User;
  results: InlineResult[];
  /** What one may ask, while nothing is asked yet. */
  placeholder?: string;
  /** Where the next page begins, if there is one. */
  next_offset?: string;
  /** Goes back with the choice. */
  query_id: string;
}

declare module '../types' {
  interface ServerFrames {
    /** What the user types on another device. */
    draft: { chat_id: number; text: string; reply_to?: number | null; quote?: string | null };
    /** With a `game`, the address is that of the game, and the games open it. */
    bot_answer: { bot?: string; url?: string; text?: string; show_alert?: boolean; game?: string };
    bot_menu: { bot_id: number; menu: BotMenu | null };
    earn: { today: number; count: number; cap: number; amount: number };
    /** Somebody had a recording written down. */
    transcript: { chat_id: number; id: number; text: string };
    /** The user has made, renamed or deleted a folder for notes. */
    'saved:folders': object;
  }
}
