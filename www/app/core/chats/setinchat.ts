import { api } from '../api';
import { state } from '../state';
import type { Chat, Message } from '../types';
import { wish } from '../wishes';
import { upsertChat } from './chats';
import { fieldOf, saidOf } from './wishes';

/**
 * Changes one field of a chat. Its record says so at once, and says again what the service does when that refuses. `ask` may
 * bring the new record.
 */
export async function setInChat<K extends keyof Chat>(id: number, key: K, to: Chat[K], ask: () => Promise<unknown>): Promise<void> {
  const chat = state.chats.get(id);
  const send = async () => {
    const record = (await ask()) as Chat | undefined;
    upsertChat(record?.id === id ? record : { id, [key]: to });
  };
  await wish(fieldOf(id, key), { from: chat && saidOf(chat, key), to, send, show: () => chat && upsertChat({ id }) });
}

/** Pins a message for everybody in the chat, or with null takes away the one that is pinned. */
export const pinMessage = (chatId: number, message: Message | null): Promise<void> =>
  setInChat(chatId, 'pinned_message', message, () => api.post(`/api/chats/${chatId}/pin`, { message_id: message?.id ?? null }));
