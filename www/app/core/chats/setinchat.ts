import type { Chat, Message } from '#common/types';
import { api } from '../api';
import { asOld } from '../since';
import { state } from '../state';
import { inTurn, wish } from '../wishes';
import { upsertChat } from './chats';
import { confirmedOf, fieldOf } from './wishes';

/** Changes one field of a chat at once, and takes it back if the service refuses. `ask` may return the new record. */
export async function setInChat<K extends keyof Chat>(id: number, key: K, to: Chat[K], ask: () => Promise<unknown>): Promise<void> {
  const chat = state.chats.get(id);
  const send = async () => {
    const record = (await ask()) as Chat | undefined;
    upsertChat(record?.id === id ? record : asOld(record, { id, [key]: to }));
  };
  await wish(fieldOf(id, key), { from: chat && confirmedOf(chat, key), to, send, show: () => chat && upsertChat({ id }) });
}

/** The pinned message of a chat, or of one topic. */
export const pinnedIn = ({ pinned_message, topic_pins }: Chat, topic?: number): Message | null | undefined =>
  topic ? topic_pins?.find(({ topic_id }) => topic_id === topic) : pinned_message;

/** Pins a message in the chat or topic, for everybody. With null, unpins it. */
export async function pinMessage(chatId: number, message: Message | null, topic?: number): Promise<void> {
  const pin = () => api.post(`/api/chats/${chatId}/pin`, { message_id: message?.id ?? null, topic_id: topic || undefined });
  // The pins of all topics are one field: through `setInChat`, a change in one topic would undo those in others.
  if (topic) await inTurn(`pin of topic ${topic}`, pin);
  else await setInChat(chatId, 'pinned_message', message, pin);
}
