import type { BotMenu, User } from '../types';

/** A result of an inline bot. */
export interface InlineResult {
  id: string;
  /** "article" is a text, the others are media. */
  type: string;
  thumb?: string;
  title?: string;
  description?: string;
  preview?: string;
}

export interface InlineAnswer {
  bot: User;
  results: InlineResult[];
  /** Shown while the query is empty. */
  placeholder?: string;
  /** Where the next page begins. */
  next_offset?: string;
  /** Sent back with the chosen result. */
  query_id: string;
}

declare module '../types' {
  interface ServerFrames {
    /** The draft from another device of the user. */
    draft: { chat_id: number; text: string; reply_to?: number | null; quote?: string | null };
    /** `url` is the address of the game if `game` is set. */
    bot_answer: { bot?: string; url?: string; text?: string; show_alert?: boolean; game?: string };
    bot_menu: { bot_id: number; menu: BotMenu | null };
    earn: { today: number; count: number; cap: number; amount: number };
    /** A voice message was transcribed. */
    transcript: { chat_id: number; id: number; text: string };
    /** The folders of the saved messages have changed. */
    'saved:folders': object;
  }
}
