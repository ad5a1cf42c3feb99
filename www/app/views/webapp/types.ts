/** "cancelled": the user has declined or has too little money. "failed": the service has refused the payment. */
export type Outcome = 'paid' | 'cancelled' | 'failed';

export interface AppOptions {
  botId: number;
  /** The address in the pressed button. */
  url?: string | null;
  /** The chat with that button. */
  chatId?: number | null;
  /** Only a page opened from the keyboard below the text field may send data to its bot. */
  source?: 'inline' | 'keyboard' | 'menu' | 'profile' | 'link';
  /** The text of that key. */
  buttonText?: string;
  /** Passed on to the page. */
  startParam?: string;
}
