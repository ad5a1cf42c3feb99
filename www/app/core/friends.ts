import { api } from './api';
import { bus } from './bus';
import { state } from './state';
import type { FriendLists } from './types';

function setFriendRequests(count: number): void {
  state.friendRequests = count;
  bus.emit('nav:badge', { tab: 'friends', count });
}

export async function refreshFriendRequests(): Promise<FriendLists | null> {
  try {
    const lists = await api.get<FriendLists>('/api/friends');
    setFriendRequests(lists.incoming.length);
    return lists;
  } catch {
    return null;
  }
}

bus.on('ws:friend', ({ type }) => {
  if (type === 'request') setFriendRequests(state.friendRequests + 1);
  bus.emit('friends:changed');
});
