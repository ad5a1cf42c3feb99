import { canForward } from '#common/messages/kinds';
import type { Message } from '#common/types';
import { ApiError, api } from '#core/api';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';

/** Whether the user may send the message on: what came encrypted stays as secret as it was. */
export const isForwardable = (message: Message): boolean => !!message.id && !message.__enc && canForward(message);

const resend = resender();

/**
 * Forwards messages one after another, so that they arrive in their order. Those that have arrived don't at the next try. One
 * that was deleted meanwhile keeps the others from nothing: the answer is then "partly".
 */
export async function forward(messages: Message[], chatId: number): Promise<'partly' | undefined> {
  const ids = messages.map(({ id }) => id);
  const send = async (key: string) => {
    const gone: ApiError[] = [];
    for (const id of ids)
      try {
        await api.post(`/api/messages/${id}/forward`, { chat_ids: [chatId], key });
      } catch (error) {
        if (!(error instanceof ApiError) || error.status !== 404) throw error;
        gone.push(error);
      }
    if (gone.length === ids.length) throw gone[0];
    return gone.length ? 'partly' : undefined;
  };
  return resend([chatId, ids], (key) => inLine(chatId, () => send(key)));
}
