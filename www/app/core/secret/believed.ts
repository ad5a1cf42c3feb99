import type { Face, Me, Message } from '#common/types';
import { isMe, state } from '../state';
import { BROKEN, decryptEnvelope, markOf, type SecretPayload, sealOf } from './envelope';
import { seenFirst } from './seenfirst';

/** Whether an envelope has come with this message first. */
const isFirst = async (mark: string, id: number): Promise<boolean> => (await seenFirst(`said ${mark}`, id)) === id;

/** The envelope of a message that was sent from here counts from now on as this message alone. */
export const countAs = (id: number, envelope: string): void => void isFirst(markOf(envelope) ?? '', id);

type Content = SecretPayload | { error: string };

/**
 * The content of an envelope, as long as it comes with this message alone. A "yes" that comes a second time would answer another
 * question.
 */
export async function countedOnce({ id, text = '' }: Pick<Message, 'id' | 'text'>, chatId: number): Promise<Content> {
  const payload = await decryptEnvelope(state.me as Me, chatId, text);
  if ('error' in payload || !id || (await isFirst(sealOf(payload).mark, id))) return payload;
  return { error: 'Повтор более раннего сообщения' };
}

/** Whose words these are. The key that has sealed them says so, not the service. */
export const authorOf = (payload: SecretPayload, chatId: number): Face | null | undefined =>
  sealOf(payload).mine ? state.me : state.chats.get(chatId)?.peer;

/** The content of a message, or the reason why it can't be read or isn't believed. Never rejects. */
export async function believed(message: Pick<Message, 'id' | 'text' | 'sender'>, chatId: number): Promise<Content> {
  const payload = await decryptEnvelope(state.me as Me, chatId, message.text ?? '');
  if ('error' in payload) return payload;
  const [author, told] = [authorOf(payload, chatId), message.sender];
  if (isMe(told) !== sealOf(payload).mine || (author && told && author.id !== told.id)) return { error: BROKEN };
  return countedOnce(message, chatId);
}
