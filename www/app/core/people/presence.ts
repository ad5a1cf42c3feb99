import type { Chat, User } from '#common/types';
import { bus } from '../bus';
import { state } from '../state';

/** The user with the presence that the realtime channel has told since. */
export function userStatus<U extends { id?: number } | null | undefined>(user: U): U {
  const presence = user?.id === undefined ? undefined : state.presence.get(user.id);
  return presence ? { ...user, ...presence } : user;
}

/** The other person of a private chat, with their presence. */
export const peerOf = (chat: Chat): User | null => (chat.peer && !chat.saved ? userStatus(chat.peer) : null);

/** Whose avatar a chat shows. */
export const faceOf = (chat: Chat): User | Chat => (chat.type === 'private' && peerOf(chat)) || chat;

bus.on('ws:presence', ({ user_id, online, last_seen }) => {
  const presence = last_seen === undefined ? { online } : { online, last_seen };
  state.presence.set(user_id, presence);
  for (const chat of state.chats.values()) if (chat.peer?.id === user_id) Object.assign(chat.peer, presence);
  bus.emit('presence', user_id);
});

// After a break, this is out of date. The records loaded next have the present state.
bus.on('ws:open', () => state.presence.clear());
