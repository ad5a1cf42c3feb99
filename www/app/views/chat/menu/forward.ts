import { api } from '#core/api';
import type { Message } from '#core/types';

/** Some messages stay where they are: secret and paid ones, giveaways, and what may be seen only once. */
export const canForward = ({ id, __enc, price, type, media }: Message): boolean =>
  !!id && !__enc && !((price ?? 0) > 0) && !['giveaway', 'enc', 'system'].includes(type) && !media?.once;

/** Forwards messages one after another, so that they arrive in their order. */
export async function forward(messages: Message[], chatId: number): Promise<void> {
  for (const { id } of messages) await api.post(`/api/messages/${id}/forward`, { chat_ids: [chatId] });
}
