import { api } from './api';
import { bus } from './bus';
import { state } from './state';
import type { FriendLists } from './types';

function setFriendRequests(count: number): void {
  state.friendRequests = count;
  bus.emit('nav:badge', { tab: 'friends', count });
}

export async function loadFriends(): Promise<FriendLists> {
  const lists = await api.get<FriendLists>('/api/friends');
  setFriendRequests(lists.incoming.length);
  return lists;
}

export const refreshFriendRequests = (): Promise<FriendLists | null> => loadFriends().catch(() => null);

bus.on('ws:friend', ({ type }) => {
  if (type === 'request') setFriendRequests(state.friendRequests + 1);
  // A request was answered on another device, or taken back.
  if (type === 'changed') void refreshFriendRequests();
  bus.emit('friends:changed');
});
