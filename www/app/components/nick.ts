import { api } from '#core/api';
import { wish } from '#core/wishes';

/** Sets a member's name on a server; an empty one restores the usual name. Returns false when a later call has replaced this one. */
export async function setNick(chatId: number, userId: number, nick: string): Promise<boolean> {
  const send = () => api.post(`/api/chats/${chatId}/members/${userId}/nick`, { nick });
  const saved = await wish<string | undefined, unknown>(`nick of ${userId} in ${chatId}`, { from: undefined, to: nick, send });
  return !!saved;
}
