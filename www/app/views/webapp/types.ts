import type { User } from '#core/types';

/** What one pays by a link of a bot's. */
export interface InvoiceLink {
  title: string;
  description: string;
  /** Rubles. */
  amount: number;
  bot?: Pick<User, 'name' | 'username'>;
}

/** How a payment ended: the service took it, the user didn't want it or has too little, or it was refused. */
export type Outcome = 'paid' | 'cancelled' | 'failed';

export interface AppOptions {
  botId: number;
  /** What the pressed button carries. */
  url?: string | null;
  /** Where it was pressed. */
  chatId?: number | null;
  /** Only a page that was opened from the keyboard below the text field may send something to its bot. */
  source?: 'inline' | 'keyboard' | 'menu' | 'profile' | 'link';
  /** The words on that key. */
  buttonText?: string;
  /** Handed on to the page. */
  startParam?: string;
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
