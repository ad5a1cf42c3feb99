import type { Message } from '#core/types';
import type { ChatView } from './view';

/** Starts a reply; with a quote, to that excerpt. */
export function setReply(_view: ChatView, _message: Message, _quote: string | null = null): void {}

/** Starts editing one of the user's own messages. */
export function setEdit(_view: ChatView, _message: Message): void {}
