import type { Friendship } from '#common/types';
import * as answers from '../answers';
import { api } from '../api';
import { ignore, latest } from '../async';
import { bus } from '../bus';
import { state } from '../state';
import { inTurn } from '../wishes';

function setFriendRequests(count: number): void {
  state.friendRequests = count;
  bus.emit('nav:badge', { tab: 'friends', count });
}

const begin = latest();

export async function loadFriends(): Promise<void> {
  const current = begin();
  const lists = await api.get('/api/friends', { as: answers.friendLists });
  if (!current()) return;
  setFriendRequests(lists.incoming.length);
  bus.emit('friends:lists', lists);
}

/**
 * Sends a friend request, or accepts one. Returns what the two are then: if the other request was taken back a moment before, this is a
 * new one.
 */
export const befriend = async (id: number): Promise<Friendship> =>
  (await inTurn(`friend ${id}`, () => api.post<{ friend: Friendship }>(`/api/friends/${id}`))).friend;

export const unfriend = (id: number): Promise<unknown> => inTurn(`friend ${id}`, () => api.del(`/api/friends/${id}`));

/** Declines a request, or takes back one's own. If it was accepted a moment before, the friendship stays. */
export const dropRequest = (id: number): Promise<unknown> => inTurn(`friend ${id}`, () => api.del(`/api/friends/${id}`, { request: true }));

const refresh = (): void => void loadFriends().catch(ignore);

bus.on('resync', refresh);
bus.on('friends:changed', refresh);
bus.on('ws:friend', ({ type }) => {
  if (type === 'request') setFriendRequests(state.friendRequests + 1);
  bus.emit('friends:changed');
});
