import type { Message } from '#common/types';
import * as answers from '../answers';
import { api } from '../api';
import { believed } from './believed';
import type { SecretPayload } from './envelope';
import { decryptView } from './payload';

const PAGE = 40;

/**
 * Searches a secret chat backwards until some messages match. Returns them, the newest first, and `next` for the following call. The
 * service can't read these messages, so this device searches.
 */
export async function findSecret(
  chatId: number,
  fits: (content: SecretPayload) => boolean,
  { before, signal }: { before?: number; signal?: AbortSignal } = {},
): Promise<{ items: Message[]; next?: number }> {
  const open = async (message: Message): Promise<Message | null> => {
    if (message.type !== 'enc') return null;
    const content = await believed(message, chatId);
    return 'error' in content || !fits(content) ? null : decryptView(message, chatId);
  };
  for (let from = before; ; ) {
    const page = await api.get(`/api/chats/${chatId}/messages?limit=${PAGE}${from ? `&before=${from}` : ''}`, {
      as: answers.messages,
      signal,
    });
    const items = (await Promise.all(page.toReversed().map(open))).filter((message) => message !== null);
    from = page.length < PAGE ? undefined : (page[0].id ?? undefined);
    if (items.length || !from) return { items, next: from };
  }
}
