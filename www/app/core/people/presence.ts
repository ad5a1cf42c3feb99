import type { Chat, User } from '#common/types';
import { bus } from '../bus';
import { state } from '../state';

/** The user with the presence that the realtime channel told. */
export function userStatus<U extends { id?: number } | null | undefined>(user: U): U {
  const presence = user?.id === undefined ? undefined : state.presence.get(user.id);
  return presence ? { ...user, ...presence } : user;
}

/** The peer of a one-to-one chat with the latest presence; none in groups, channels and saved messages. */
export const peerOf = (chat: Chat): User | null => (chat.peer && !chat.saved ? userStatus(chat.peer) : null);

/** Whose picture stands for a chat: the other person's in a private one. */
export const faceOf = (chat: Chat): User | Chat => (chat.type === 'private' && peerOf(chat)) || chat;

bus.on('ws:presence', ({ user_id, online, last_seen }) => {
  const presence = last_seen === undefined ? { online } : { online, last_seen };
  state.presence.set(user_id, presence);
  for (const chat of state.chats.values()) if (chat.peer?.id === user_id) Object.assign(chat.peer, presence);
  bus.emit('presence', user_id);
});

// What was learned before a break may be long over. The records that are loaded after it bring the presence of now.
bus.on('ws:open', () => state.presence.clear());
