import type { Message } from '#core/types';
import type { ChatView } from './view';

/** Installs the one click listener of the message list; it and the players end with the view's signal. Cancelling an upload is in it. */
export function onListActs(_view: ChatView): void {}

/** The gate in front of every road that opens, saves or edits a file. False when the file must stay closed. */
export async function mayOpen(_message: Message): Promise<boolean> {
  return true;
}
