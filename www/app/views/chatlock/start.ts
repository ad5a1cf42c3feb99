import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { isUnlocked, protecting } from './window';

// What was open here before another tab or device protected it is to be shut as well.
bus.on('ws:chat', ({ locked, hidden }) => (locked || hidden) && void import('./opened'));
bus.on('ws:chatlock', ({ enabled, chat_id }) => {
  void import('./code').then(({ codeChanged }) => codeChanged(enabled));
  // Whoever protects a chat from another device may have lost this one.
  if (chat_id && !protecting.delete(chat_id)) void import('./opened').then(({ relock }) => relock());
});

/** The chats that were protected when the connection came back. */
let known: Set<number> | undefined;
const protectedNow = () => [...state.chats.values()].filter(({ locked, hidden }) => locked || hidden).map(({ id }) => id);
bus.on('resync', () => {
  known = socket.session > 1 ? new Set(protectedNow()) : undefined;
});
bus.on('chats', (id) => {
  const before = known;
  if (id !== undefined || !before) return;
  known = undefined;
  // Nobody knows how long the user was away since another device protected it.
  if (!isUnlocked() && protectedNow().some((id) => !before.has(id))) void import('./opened').then(({ relock }) => relock());
});
