import type { User } from '../types';

/** What one pays by a link of a bot's. */
export interface InvoiceLink {
  title: string;
  description: string;
  /** Rubles. */
  amount: number;
  bot?: Pick<User, 'name' | 'username'>;
  /** Sent back with an order: it stands for all that is shown here. */
  mark?: string;
}

/** The body of POST /api/webapp/open. */
export interface AppWanted {
  bot_id: number;
  /** What the pressed button carries. Without it, the address of the bot's menu counts. */
  url: string | null;
  chat_id: number | null;
  source: string;
  button_text: string;
  start_param: string;
}

/** A mini-app that may be shown. */
export interface AppOpening {
  url: string;
  /** Tells the page who has opened it, signed so that its bot can be sure. */
  init_data: string;
  bot: User;
  /** What the page sends back goes to the bot under this name. */
  query_id: string;
}
