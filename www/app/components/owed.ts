import { coins } from '#common/money';
import type { Chat } from '#common/types';
import { api } from '#core/api';

/** What the owner of a channel must pay back if they delete it or remove a subscriber, for the question before that. */
export async function owedText({ id, type, role }: Pick<Chat, 'id' | 'type' | 'role'>, userId?: number): Promise<string> {
  if (type !== 'channel' || role !== 'owner') return '';
  const { amount } = await api.get<{ amount: number }>(`/api/chats/${id}/owed${userId ? `?user_id=${userId}` : ''}`);
  if (!amount) return '';
  return `\nЗа неиспользованную подписку с вашего баланса вернётся ${coins(amount)}.`;
}
