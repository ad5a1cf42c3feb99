import { own } from '#common/own';
import type { ClientFrames, Frame } from '#common/types';
import { ignore } from '../async';
import { bus } from '../bus';
import type { Events } from '../events';
import { ls } from '../ls';
import { type Check, frameChecks } from '../records';
import { findServer, SERVER, SERVERS, socketBase } from './servers';
import { token } from './session';

type Mode = 'ws' | 'poll';

const PING_EVERY = 20_000;
const PONG_WITHIN = 10_000;
const OPEN_WITHIN = 6000;
const SHORT_SESSION = 15_000;
const POLL_WITHIN = 40_000;
/** So long after polling began, WebSockets are tried once more; if they still break, it takes ever longer. */
const TRY_AGAIN = 60_000;

interface PollSession {
  sid: string;
  /** When the service was last asked for frames. */
  asked: number;
  stop: AbortController;
  /** Frames for the next request: several requests at once could arrive in any order. */
  frames: string[];
  sending: boolean;
}

const preference = ls.get<'auto' | Mode>('rt_pref', 'auto');
let mode: Mode = preference === 'auto' ? ls.get<Mode>('rt_mode', 'ws') : preference;

let wanted = false;
let connected = false;
/** The token with which the current transport was opened. */
let used: string | null = null;
let ws: WebSocket | null = null;
let poll: PollSession | null = null;
let session = 0;
let retries = 0;
let failedOpens = 0;
let shortSessions = 0;
let tries = 0;
let openedAt = 0;
let lastSign = 0;
let reconnecting: ReturnType<typeof setTimeout> | undefined;
let pinging: ReturnType<typeof setInterval> | undefined;

/** The page ends. By then the browser has ended the polls, but their session still takes a last word. */
let leaving = false;
/** The last session of polls. */
let asked = '';
addEventListener('pageshow', () => void (leaving = false));

/** Call signals wait for the connection; every other frame sent without one is lost. */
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

/** The session is over, unless a new token took the place of the one that was refused. */
function refused(): void {
  if (!token || used === token) return bus.emit('logout');
  socket.close();
  socket.open();
}

function made(): void {
  retries = 0;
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
  // After a restart of the service, thousands of devices would all come back in the same moment.
  const delay = Math.min(800 * 2 ** retries, 10_000) * (0.6 + 0.8 * Math.random());
  retries++;
  bus.emit('ws:reconnecting');
  reconnecting = setTimeout(async () => {
    if (retries >= 2 && SERVERS.length > 1) await findServer().catch(() => null);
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
    // Closing a dead WebSocket takes long, since nobody answers: it is given up at once.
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

const rt = (path: string, init: RequestInit = {}): Promise<Response> =>
  fetch(`${SERVER}/rt/${path}`, {
    cache: 'no-store',
    signal: AbortSignal.timeout(PONG_WITHIN),
    ...init,
    headers: { Authorization: `Bearer ${token}`, ...init.headers },
  });

/**
 * A restart of the service, or the network of another place, has many a device poll without need. A WebSocket that lasts shows that
 * they work here, and takes over.
 */
function trySockets(mine: PollSession): void {
  const opened = used;
  const stopped = () => poll !== mine || mine.stop.signal.aborted || used !== opened;
  setTimeout(
    () => {
      if (stopped()) return;
      const trial = new WebSocket(`${socketBase()}/ws?token=${encodeURIComponent(opened ?? '')}`);
      const over = setTimeout(() => {
        const lasts = trial.readyState === WebSocket.OPEN;
        trial.close();
        if (stopped()) return;
        if (!lasts) return trySockets(mine);
        mode = 'ws';
        failedOpens = shortSessions = tries = 0;
        ls.del('rt_mode');
        socket.close();
        socket.open();
      }, SHORT_SESSION);
      mine.stop.signal.addEventListener('abort', () => {
        clearTimeout(over);
        trial.close();
      });
    },
    TRY_AGAIN * 2 ** Math.min(tries++, 6),
  );
}

/** Some networks cut WebSockets. A device on which polling was seen to work there goes on polling. */
async function startPolling(): Promise<void> {
  const mine: PollSession = { sid: '', asked: 0, stop: new AbortController(), frames: [], sending: false };
  poll = mine;
  used = token;
  const current = () => poll === mine && !mine.stop.signal.aborted;
  const within = (ms: number) => AbortSignal.any([mine.stop.signal, AbortSignal.timeout(ms)]);
  const drop = () => {
    if (!current()) return;
    poll = null;
    // Without any network, neither way works, and that says nothing against WebSockets.
    if (!mine.sid && preference === 'auto' && ls.get('rt_mode') !== 'poll') mode = 'ws';
    lost();
  };
  const refuse = () => {
    if (!current()) return;
    poll = null;
    connected = false;
    refused();
  };

  try {
    const answer = await rt('open', { method: 'POST', signal: within(OPEN_WITHIN) });
    if (answer.status === 401) return refuse();
    if (!answer.ok) return drop();
    const { sid } = (await answer.json()) as { sid: string };
    if (!current()) {
      void rt(`close?sid=${sid}`, { method: 'POST' }).catch(ignore);
      return;
    }
    mine.sid = asked = sid;
    if (preference === 'auto') ls.set('rt_mode', 'poll');
    made();
    if (preference === 'auto') trySockets(mine);
    for (let polls = 0; current(); polls++) {
      // Each question has a time of its own, by which the service knows one that the browser repeats.
      mine.asked = Math.max(mine.asked + 1, Date.now());
      const answer = await rt(`poll?sid=${sid}&t=${mine.asked}`, { signal: within(POLL_WITHIN) });
      // A session that was unknown from the start would be so again at once.
      if (answer.status === 410) return polls ? restart(mine) : drop();
      if (answer.status === 401) return refuse();
      if (!answer.ok) return drop();
      for (const frame of (await answer.json()) as Frame[]) if (current()) dispatch(frame);
    }
  } catch {
    drop();
  }
}

/** The service has forgotten the session: a new one starts at once. */
function restart(mine: PollSession): void {
  if (poll !== mine) return;
  mine.stop.abort();
  connected = false;
  void startPolling();
}

/** What was still to be said goes out first. By then another token may count. */
async function endPolling({ sid, frames }: PollSession): Promise<void> {
  const headers = { Authorization: `Bearer ${token}` };
  if (frames.length) await post(sid, frames.splice(0), true).catch(ignore);
  await rt(`close?sid=${sid}`, { method: 'POST', keepalive: true, headers }).catch(ignore);
}

/** Gives a frame to the transport, or tells that it can't take it. */
function hand(text: string): boolean {
  if (mode === 'ws') {
    if (ws?.readyState !== WebSocket.OPEN) return false;
    ws.send(text);
    return true;
  }
  if (!poll?.sid) return false;
  poll.frames.push(text);
  if (!poll.sending) void sendFrames(poll);
  return true;
}

const post = (sid: string, frames: string[], keepalive = false): Promise<Response> =>
  rt(`send?sid=${sid}`, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: `[${frames}]`, keepalive });

/** One request after another, each with all that has gathered. */
async function sendFrames(session: PollSession): Promise<void> {
  session.sending = true;
  // Frames of the same moment go out in one request.
  await null;
  while (session.frames.length && poll === session) {
    const frames = session.frames.splice(0);
    const answer = await post(session.sid, frames).catch(() => null);
    if (answer?.status !== 410) continue;
    // The service has forgotten the session, and took none of them.
    calls.push(...[...frames, ...session.frames.splice(0)].filter(ofCall));
    restart(session);
  }
  session.sending = false;
}

const ofCall = (text: string): boolean => text.startsWith('{"t":"call:');

/** The realtime channel: a WebSocket, or long polling where WebSockets keep failing. What arrives goes to the bus. */
export const socket = {
  get connected(): boolean {
    return connected;
  },
  get mode(): Mode {
    return mode;
  },
  /** Counts the connections: what was learned over an earlier one says nothing about what was missed since. */
  get session(): number {
    return session;
  },

  open(): void {
    wanted = true;
    if (connected || ws || poll) return;
    clearTimeout(reconnecting);
    if (mode === 'ws') connect();
    else void startPolling();
  },

  close(): void {
    wanted = false;
    connected = false;
    clearTimeout(reconnecting);
    clearInterval(pinging);
    const [oldSocket, oldPoll] = [ws, poll];
    ws = poll = null;
    oldSocket?.close();
    oldPoll?.stop.abort();
    if (oldPoll?.sid) void endPolling(oldPoll);
  },

  send<T extends keyof ClientFrames>(t: T, d: ClientFrames[T]): void {
    const text = JSON.stringify({ t, d });
    if (leaving && mode === 'poll' && asked) return void post(asked, [text], true).catch(ignore);
    if ((!connected || !hand(text)) && ofCall(text)) calls.push(text);
  },

  /** The page ends: what is sent from now on goes out at once. */
  leave(): void {
    leaving = true;
  },

  reconnectNow(): void {
    retries = 0;
    // After a sleep the connection may have died without a word. Timers sleep too, so the clock tells.
    if (connected && ws) return ping(ws);
    if (connected && poll && Date.now() - poll.asked > POLL_WITHIN) return restart(poll);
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
