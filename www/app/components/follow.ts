import type { Chat } from '#common/types';
import { api, isRefused } from '#core/api';
import { subscribeToChannel } from '#screens';

/** Subscribes to a channel. Returns false if that costs money; the user then sees the price. */
export async function follow(id: number): Promise<boolean> {
  try {
    await api.post(`/api/feed/channel/${id}/join`);
    return true;
  } catch (error) {
    if (!isRefused(error, 'subscribers_only')) throw error;
    void subscribeToChannel(await api.get<Chat>(`/api/chats/${id}`));
    return false;
  }
}
