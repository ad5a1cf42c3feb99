import { canForward } from '#common/messages/kinds';
import type { Message } from '#common/types';
import { api } from '#core/api';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';

/** Encrypted messages can't be forwarded: the copy would be readable on the service. */
export const isForwardable = (message: Message): boolean => !!message.id && !message.__enc && canForward(message);

const resend = resender();

/** Forwards messages together, in their order. "partly" means that some of them have been deleted. */
export function forward(messages: Message[], chatId: number): Promise<'partly' | undefined> {
  const ids = messages.map(({ id }) => id);
  const send = async (key: string) => {
    const { gone } = await api.post<{ gone: number }>('/api/messages/forward', { ids, chat_ids: [chatId], key });
    return gone ? 'partly' : undefined;
  };
  return resend([chatId, ids], (key) => inLine(chatId, () => send(key)));
}
