import type { Chat, Message } from '#common/types';
import { api } from '../api';
import { asOld } from '../since';
import { state } from '../state';
import { inTurn, wish } from '../wishes';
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
    upsertChat(record?.id === id ? record : asOld(record, { id, [key]: to }));
  };
  await wish(fieldOf(id, key), { from: chat && saidOf(chat, key), to, send, show: () => chat && upsertChat({ id }) });
}

/** What is pinned in a chat, or in one topic of it. */
export const pinnedIn = ({ pinned_message, topic_pins }: Chat, topic?: number): Message | null | undefined =>
  topic ? topic_pins?.find(({ topic_id }) => topic_id === topic) : pinned_message;

/** Pins a message for everybody in the chat or topic, or with null takes away the one that is pinned there. */
export async function pinMessage(chatId: number, message: Message | null, topic?: number): Promise<void> {
  const pin = () => api.post(`/api/chats/${chatId}/pin`, { message_id: message?.id ?? null, topic_id: topic || undefined });
  // What is pinned in all topics is one field, and the last wish for it would undo those for others.
  if (topic) await inTurn(`pin of topic ${topic}`, pin);
  else await setInChat(chatId, 'pinned_message', message, pin);
}
