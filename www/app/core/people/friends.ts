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

/** Asks for the user's friends and requests, and tells everybody who shows them. */
export async function loadFriends(): Promise<void> {
  const current = begin();
  const lists = await api.get('/api/friends', { as: answers.friendLists });
  if (!current()) return;
  setFriendRequests(lists.incoming.length);
  bus.emit('friends:lists', lists);
}

/**
 * Asks somebody for friendship, or agrees to theirs, and tells how the two stand now: a request may have been taken back a
 * moment before it was accepted, and is a new one then.
 */
export const befriend = async (id: number): Promise<Friendship> =>
  (await inTurn(`friend ${id}`, () => api.post<{ friend: Friendship }>(`/api/friends/${id}`))).friend;

export const unfriend = (id: number): Promise<unknown> => inTurn(`friend ${id}`, () => api.del(`/api/friends/${id}`));

/** Declines a request, or takes one's own back. What was accepted a moment before is a friendship, and stays one. */
export const dropRequest = (id: number): Promise<unknown> => inTurn(`friend ${id}`, () => api.del(`/api/friends/${id}`, { request: true }));

const refresh = (): void => void loadFriends().catch(ignore);

bus.on('resync', refresh);
bus.on('friends:changed', refresh);
bus.on('ws:friend', ({ type }) => {
  // The count on the tab changes at once, the lists are asked for.
  if (type === 'request') setFriendRequests(state.friendRequests + 1);
  bus.emit('friends:changed');
});
