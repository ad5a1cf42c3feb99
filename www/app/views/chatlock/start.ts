import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { isUnlocked, protecting } from './window';

// `opened.ts` locks the chats when the user goes away. This page may show a chat that another device has only now protected.
bus.on('ws:chat', ({ locked, hidden }) => (locked || hidden) && void import('./opened'));
bus.on('ws:chatlock', ({ enabled, chat_id }) => {
  void import('./code').then(({ codeChanged }) => codeChanged(enabled));
  // A chat protected from another device may mean that this one was lost, so everything is locked here.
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
  // Another device has protected a chat while this one was offline.
  if (!isUnlocked() && protectedNow().some((id) => !before.has(id))) void import('./opened').then(({ relock }) => relock());
});
