/*
 * Connects call events to the modules that handle them. Each module is imported only when an event
 * needs it.
 */
import type { Chat } from '#common/types';
import { lazy } from '#core/async';
import { bus } from '#core/bus';
import { state } from '#core/state';

const ring = lazy(() => import('./group/ring'));
let rang = false;
bus.on('ws:gcall:ring', (call) => {
  rang = true;
  void ring().then(({ showRing }) => showRing(call));
});
// Before the first ring there is nothing to follow, so the module isn't loaded.
bus.on('ws:gcall:state', (call) => rang && void ring().then(({ followRing }) => followRing(call)));
bus.on('ws:gcall:move', (move) => void import('./group/channel').then(({ obeyMove }) => obeyMove(move)));

bus.on('start:online', () => {
  const isMine = ({ active_call: call }: Chat) => call?.mode === 'stream' && call.host === state.me?.id;
  // Only a stream that the user hosts matters here.
  const chat = [...state.chats.values()].find(isMine);
  if (chat) void import('./group/onair').then(({ tellHost }) => tellHost(chat));
});

const one = lazy(() => import('./one/calling'));
/** Calls that have ended before the module that rings has loaded. */
const over = new Set<string>();
bus.on('ws:call:end', ({ call_id }) => void over.add(call_id));
// `over` is read after the import, because the call may end while the module loads.
bus.on('ws:call:incoming', (call) => void one().then(({ takeRing }) => over.has(call.call_id) || takeRing(call)));
window.quorvexCallAction = (action) => void one().then(({ answer }) => answer(action));
