import type { Chat } from '#core/types';
import type { OpenChat } from '#screens';

/** Opens the conversation of a chat. `preview` is shown when the chat is not known yet. */
export async function openChat(_id: number, _preview?: Chat | null, _options?: OpenChat): Promise<void> {}
