import type { Message } from '#core/types';
import type { ChatView } from './view';

/** Gives a reaction, or takes it back. With `burst` it also flies up from the bubble. */
export async function react(_view: ChatView, _message: Message, _emoji: string, _burst = false): Promise<void> {}
