import { canForward } from '#common/messages/kinds';
import type { Message } from '#common/types';
import { api } from '#core/api';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';

/** Whether the user may send the message on: what came encrypted stays as secret as it was. */
export const isForwardable = (message: Message): boolean => !!message.id && !message.__enc && canForward(message);

const resend = resender();

/** Forwards messages together and in their order. "partly" tells that some were deleted meanwhile. */
export function forward(messages: Message[], chatId: number): Promise<'partly' | undefined> {
  const ids = messages.map(({ id }) => id);
  const send = async (key: string) => {
    const { gone } = await api.post<{ gone: number }>('/api/messages/forward', { ids, chat_ids: [chatId], key });
    return gone ? 'partly' : undefined;
  };
  return resend([chatId, ids], (key) => inLine(chatId, () => send(key)));
}
