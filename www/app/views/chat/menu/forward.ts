import { api } from '#core/api';
import { canForward } from '#core/kinds';
import type { Message } from '#core/types';

/** Whether the user may send the message on: what came encrypted stays as secret as it was. */
export const isForwardable = (message: Message): boolean => !!message.id && !message.__enc && canForward(message);

/** Forwards messages one after another, so that they arrive in their order. */
export async function forward(messages: Message[], chatId: number): Promise<void> {
  for (const { id } of messages) await api.post(`/api/messages/${id}/forward`, { chat_ids: [chatId] });
}
