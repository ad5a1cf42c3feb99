import type { Chat } from '#common/types';
import { ApiError, api } from '#core/api';
import { subscribeToChannel } from '#screens';

/** Subscribes to a channel. Where that costs something, it shows what, and answers false. */
export async function follow(id: number): Promise<boolean> {
  try {
    await api.post(`/api/feed/channel/${id}/join`);
    return true;
  } catch (error) {
    if (!(error instanceof ApiError) || error.status !== 402) throw error;
    void subscribeToChannel(await api.get<Chat>(`/api/chats/${id}`));
    return false;
  }
}
