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
