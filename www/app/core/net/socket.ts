import { own } from '#common/own';
import type { ClientFrames, Frame } from '#common/types';
import { lazy } from '../async';
import { bus } from '../bus';
import type { Events } from '../events';
import { ls } from '../ls';
import { type Check, frameChecks } from '../records';
import type { Polls } from './polls';
import { findServer, SERVERS, socketBase } from './servers';
import { token } from './session';

type Mode = 'ws' | 'poll';

const PING_EVERY = 20_000;
const PONG_WITHIN = 10_000;
const OPEN_WITHIN = 6000;
const SHORT_SESSION = 15_000;
/** While polling, WebSockets are tried again after this time, and after ever longer ones. */
const TRY_AGAIN = 60_000;

const preference = ls.get<'auto' | Mode>('rt_pref', 'auto');
let mode: Mode = preference === 'auto' ? ls.get<Mode>('rt_mode', 'ws') : preference;

let wanted = false;
let connected = false;
/** The token with which the current connection was opened. */
let used: string | null = null;
let ws: WebSocket | null = null;
let polls: Polls | null = null;
let session = 0;
/** Tries since the last connection. */
let attempts = 0;
let failedOpens = 0;
let shortSessions = 0;
/** How often WebSockets were tried while polling. */
let trials = 0;
let openedAt = 0;
let lastSign = 0;
let reconnecting: ReturnType<typeof setTimeout> | undefined;
let pinging: ReturnType<typeof setInterval> | undefined;

/** The page ends, so frames must go out at once. */
let leaving = false;
/** The last session of long polling. It takes frames even when the page has ended. */
let lastPolls: Polls | null = null;
addEventListener('pageshow', () => void (leaving = false));

/** Call signals wait for the connection. Other frames are lost without one. */
let calls: string[] = [];

function dispatch({ t, d }: Frame): void {
  if (t === 'error' && d === 'unauthorized') return refused();
  lastSign = Date.now();
  if (t === 'pong') return;
  const check = own(frameChecks, t) as Check<unknown> | undefined;
  const payload = check ? check(d) : d;
  if (!check || payload) bus.emit(`ws:${t}` as keyof Events, payload as never);
  bus.emit('ws:any');
}

/** The service has refused the token: signs out, unless there is a new token by now. */
function refused(): void {
  if (!token || used === token) return bus.emit('logout');
  socket.close();
  socket.open();
}

function made(): void {
  attempts = 0;
  session++;
  connected = true;
  bus.emit('ws:open');
  const waiting = calls;
  calls = [];
  for (const text of waiting) if (!hand(text)) calls.push(text);
}

function lost(): void {
  clearInterval(pinging);
  const was = connected;
  connected = false;
  if (was) bus.emit('ws:close');
  if (wanted) reconnect();
}

function reconnect(): void {
  clearTimeout(reconnecting);
  // A random part, so that thousands of clients don't come back at once after a restart of the service.
  const delay = Math.min(800 * 2 ** attempts, 10_000) * (0.6 + 0.8 * Math.random());
  attempts++;
  bus.emit('ws:reconnecting');
  reconnecting = setTimeout(async () => {
    if (attempts >= 2 && SERVERS.length > 1) await findServer().catch(() => null);
    if (wanted) socket.open();
  }, delay);
}

function connect(): void {
  let mine: WebSocket;
  used = token;
  try {
    mine = new WebSocket(`${socketBase()}/ws?token=${encodeURIComponent(token ?? '')}`);
  } catch {
    return neverOpened();
  }
  ws = mine;
  let opened = false;
  const tooLate = setTimeout(() => mine.close(), OPEN_WITHIN);

  mine.onopen = () => {
    if (ws !== mine) return;
    opened = true;
    clearTimeout(tooLate);
    failedOpens = 0;
    openedAt = lastSign = Date.now();
    clearInterval(pinging);
    pinging = setInterval(() => ping(mine), PING_EVERY);
    made();
  };
  mine.onmessage = (event) => {
    if (ws !== mine) return;
    let frame: Frame;
    try {
      frame = JSON.parse(event.data as string) as Frame;
    } catch {
      return;
    }
    dispatch(frame);
  };
  mine.onerror = () => mine.close();
  mine.onclose = () => {
    clearTimeout(tooLate);
    if (ws !== mine) return;
    ws = null;
    if (!opened) return neverOpened();
    shortSessions = Date.now() - openedAt < SHORT_SESSION ? shortSessions + 1 : 0;
    if (shortSessions >= 3 && preference === 'auto') mode = 'poll';
    lost();
  };
}

function ping(mine: WebSocket): void {
  if (mine.readyState !== WebSocket.OPEN) return;
  const sent = Date.now();
  mine.send(JSON.stringify({ t: 'ping', d: {} }));
  setTimeout(() => {
    if (ws !== mine || lastSign >= sent) return;
    // On a dead connection, `onclose` comes only after a long timeout.
    ws = null;
    mine.close();
    lost();
  }, PONG_WITHIN);
}

function neverOpened(): void {
  failedOpens++;
  if (failedOpens >= 2 && preference !== 'ws') {
    mode = 'poll';
    if (wanted) void startPolling();
  } else if (wanted) reconnect();
}

/**
 * A restart of the service or another network may have caused the polling. Once a test connection over WebSocket has lasted, the client
 * changes back to WebSockets.
 */
function tryWebSockets(mine: Polls): void {
  const opened = used;
  const stopped = () => mine.signal.aborted || used !== opened;
  setTimeout(
    () => {
      if (stopped()) return;
      const trial = new WebSocket(`${socketBase()}/ws?token=${encodeURIComponent(opened ?? '')}`);
      const over = setTimeout(() => {
        const lasts = trial.readyState === WebSocket.OPEN;
        trial.close();
        if (stopped()) return;
        if (!lasts) return tryWebSockets(mine);
        mode = 'ws';
        failedOpens = shortSessions = trials = 0;
        ls.del('rt_mode');
        socket.close();
        socket.open();
      }, SHORT_SESSION);
      mine.signal.addEventListener('abort', () => {
        clearTimeout(over);
        trial.close();
      });
    },
    TRY_AGAIN * 2 ** Math.min(trials++, 6),
  );
}

const loadPolls = lazy(() => import('./polls'));
let loading = false;

/** Some networks block WebSockets. Where polling has worked, `rt_mode` has the next visit begin with it. */
async function startPolling(): Promise<void> {
  if (loading) return;
  loading = true;
  const module = await loadPolls().catch(() => null);
  loading = false;
  if (!wanted || mode !== 'poll' || polls) return;
  if (!module) return lost();
  used = token;
  const mine = new module.Polls({
    opened() {
      lastPolls = mine;
      if (preference === 'auto') ls.set('rt_mode', 'poll');
      made();
      if (preference === 'auto') tryWebSockets(mine);
    },
    hear: dispatch,
    over(why, unsent) {
      polls = null;
      calls.push(...unsent.filter(ofCall));
      if (why === 'lost') {
        // Without a network neither way works, so WebSockets get another chance.
        if (!mine.isOpen && preference === 'auto' && ls.get('rt_mode') !== 'poll') mode = 'ws';
        return lost();
      }
      connected = false;
      if (why === 'forgotten') void startPolling();
      else refused();
    },
  });
  polls = mine;
}

/** Sends a frame. Returns false when there is no open connection. */
function hand(text: string): boolean {
  if (mode === 'ws') {
    if (ws?.readyState !== WebSocket.OPEN) return false;
    ws.send(text);
    return true;
  }
  return !!polls?.send(text);
}

const ofCall = (text: string): boolean => text.startsWith('{"t":"call:');

/** The realtime channel: a WebSocket, or long polling where WebSockets keep failing. Frames arrive on the bus. */
export const socket = {
  get connected(): boolean {
    return connected;
  },
  get mode(): Mode {
    return mode;
  },
  /** The number of the connection. Between two connections, frames may have been missed. */
  get session(): number {
    return session;
  },

  open(): void {
    wanted = true;
    if (connected || ws || polls) return;
    clearTimeout(reconnecting);
    if (mode === 'ws') connect();
    else void startPolling();
  },

  close(): void {
    wanted = false;
    connected = false;
    clearTimeout(reconnecting);
    clearInterval(pinging);
    const [oldSocket, oldPolls] = [ws, polls];
    ws = polls = null;
    oldSocket?.close();
    void oldPolls?.close();
  },

  send<T extends keyof ClientFrames>(t: T, d: ClientFrames[T]): void {
    const text = JSON.stringify({ t, d });
    if (leaving && mode === 'poll' && lastPolls) return lastPolls.sendLast(text);
    if ((!connected || !hand(text)) && ofCall(text)) calls.push(text);
  },

  /** The page ends: frames are sent at once from here on. */
  leave(): void {
    leaving = true;
    if (mode === 'poll') void lastPolls?.sendRest();
  },

  reconnectNow(): void {
    attempts = 0;
    // The connection may have died while the device slept, and its timers slept, too.
    if (connected && ws) return ping(ws);
    if (connected && polls) return polls.wake();
    if (connected) return;
    if (mode === 'ws' && ws) {
      const abandoned = ws;
      ws = null;
      abandoned.close();
    }
    socket.open();
  },
};

bus.on('region:changed', () => {
  if (!wanted) return;
  socket.close();
  socket.open();
});
