import { api } from '#core/api';
import { wish } from '#core/wishes';

/** Names a member of a server there; an empty nick gives back the usual name. False when a later one has overtaken it. */
export async function setNick(chatId: number, userId: number, nick: string): Promise<boolean> {
  const send = () => api.post(`/api/chats/${chatId}/members/${userId}/nick`, { nick });
  const saved = await wish<string | undefined, unknown>(`nick of ${userId} in ${chatId}`, { from: undefined, to: nick, send });
  return !!saved;
}
