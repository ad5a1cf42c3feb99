import { api, isRefused } from '#core/api';
import { bus } from '#core/bus';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

/** Whether the user takes part. Somebody who has left the chat can't join again. */
export type Taking = 'none' | 'joined' | 'left';

const known = new Map<number, Taking>();
// Leaving a chat also ends the user's part in its giveaways.
bus.on('ws:chat_removed', () => known.clear());

export const takingIn = (id: number): Taking | undefined => known.get(id);

/** Asks the service whether the user takes part. After a failure, the user can still try to join. */
export async function giveawayState(id: number): Promise<void> {
  const { joined, left } = await api.get<{ joined: boolean; left: boolean }>(`/api/giveaways/${id}`);
  known.set(id, left ? 'left' : joined ? 'joined' : 'none');
}

export async function joinGiveaway(id: number): Promise<void> {
  try {
    const { count, already } = await api.post<{ count: number; already: boolean }>(`/api/giveaways/${id}/join`);
    haptic(30);
    known.set(id, 'joined');
    if (!already) toast(`Вы в игре! Участников: ${count}`);
  } catch (error) {
    if (isRefused(error, 'left_before')) known.set(id, 'left');
    throw error;
  }
}
