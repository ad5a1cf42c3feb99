import type { User } from '../types';

/** An invoice behind a bot's link. */
export interface InvoiceLink {
  title: string;
  description: string;
  /** Rubles. */
  amount: number;
  bot?: Pick<User, 'name' | 'username'>;
  /** Sent back with an order: it stands for everything shown here. */
  mark?: string;
}

/** The body of POST /api/webapp/open. */
export interface AppWanted {
  bot_id: number;
  /** The address from the pressed button. Null opens the address of the bot's menu. */
  url: string | null;
  chat_id: number | null;
  source: string;
  button_text: string;
  start_param: string;
}

/** A mini-app, ready to open. */
export interface AppOpening {
  url: string;
  /** Who has opened it, signed so that the bot can verify it. */
  init_data: string;
  bot: User;
  /** Identifies this opening when the page sends something to the bot. */
  query_id: string;
}
