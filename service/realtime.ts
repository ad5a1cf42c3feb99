import { randomBytes } from 'node:crypto';
import type { Server, ServerResponse } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Frame, ServerFrames } from '../www/app/core/types';
import type { Data, SessionRow } from './data';
import { Refusal, refuse } from './http';
import type { Service } from './service';
import { findSession } from './sessions';

/** One way to a device: a WebSocket or a session of polls. */
interface Link {
  session: SessionRow;
  send(text: string): void;
  close(): void;
}

const HOLD = 25_000;
const FORGET = 60_000;
const HEARTBEAT = 30_000;
/** Long enough for the answer to a send to overtake the frame. */
const LATE = 12;
/** A page that reloads is back sooner than this. */
const AWAY_AFTER = 1500;

const parse = (text: string): Frame | null => {
  try {
    return JSON.parse(text) as Frame;
  } catch {
    return null;
  }
};

/** The realtime channel: who is connected, and what they are told. */
export class Realtime {
  private links = new Map<number, Set<Link>>();
  private polls = new Map<string, Poll>();
  private sockets = new WebSocketServer({ noServer: true, maxPayload: 1 << 16 });
  private beat?: NodeJS.Timeout;
  private queue: (() => void)[] = [];
  private held = false;
  private turn = false;

  private ears = new Map<string, (userId: number, d: never) => void>();

  /** Somebody's first connection came or their last one ended, and when. */
  onPresence: (userId: number, online: boolean, at: number) => void = () => {};

  constructor(
    private data: Data,
    private after: Service['after'],
    private log: Service['log'],
  ) {}

  /** What to do with a type of frame that clients send. */
  hear<D>(t: string, run: (userId: number, d: Partial<D>) => void): void {
    this.ears.set(t, run);
  }

  online = (userId: number): boolean => !!this.links.get(userId)?.size;

  /** Tells people something, on all their devices but the one that knows, as soon as what it rests on is on the disk. */
  send<T extends keyof ServerFrames>(users: Iterable<number>, t: T, d: ServerFrames[T], except?: SessionRow): void {
    const links = [...users].flatMap((user) => [...(this.links.get(user) ?? [])].filter((link) => link.session.id !== except?.id));
    if (!links.length) return;
    const text = JSON.stringify({ t, d });
    // Every other message comes after the answer to the request that sent it: clients must cope with both orders.
    // A chat's end always does, or the device that ended it would be surprised by it.
    const late = t === 'chat_removed' || (t === 'message' && (this.turn = !this.turn));
    const deliver = () => {
      this.queue.push(() => {
        for (const link of links) link.send(text);
      });
      if (this.held) return;
      if (!late) return this.drain();
      this.held = true;
      this.after(LATE, () => {
        this.held = false;
        this.drain();
      });
    };
    this.data.store.settled().then(deliver, () => {});
  }

  private drain(): void {
    for (const send of this.queue.splice(0)) send();
  }

  private join(link: Link): void {
    const user = link.session.user_id;
    let links = this.links.get(user);
    if (!links) this.links.set(user, (links = new Set()));
    links.add(link);
    if (links.size === 1) this.onPresence(user, true, Date.now());
  }

  private leave(link: Link): void {
    const user = link.session.user_id;
    const links = this.links.get(user);
    if (!links?.delete(link) || links.size) return;
    const left = Date.now();
    this.after(AWAY_AFTER, () => {
      if (!this.online(user)) this.onPresence(user, false, left);
    });
  }

  /** Ends the connections of a session that is over. */
  end(session: SessionRow): void {
    for (const link of [...(this.links.get(session.user_id) ?? [])]) {
      if (link.session.id !== session.id) continue;
      link.send(JSON.stringify({ t: 'error', d: 'unauthorized' }));
      link.close();
    }
  }

  private receive(link: Link, frame: Frame | null): void {
    const { t, d } = frame ?? {};
    if (t === 'ping') link.send('{"t":"pong","d":{}}');
    if (!t || !d || typeof d !== 'object') return;
    try {
      this.ears.get(t)?.(link.session.user_id, d as never);
    } catch (error) {
      // Nobody waits for an answer to a frame; one that isn't allowed just has no effect.
      if (!(error instanceof Refusal)) this.log(`Frame ${t}: ${error instanceof Error ? error.stack : error}`);
    }
  }

  listen(server: Server): void {
    server.on('upgrade', (request, socket, head) => {
      const [path, query] = (request.url ?? '').split('?');
      if (path !== '/ws') return socket.destroy();
      this.sockets.handleUpgrade(request, socket, head, (ws) => this.connect(ws, new URLSearchParams(query).get('token')));
    });
    this.beat = setInterval(() => {
      for (const ws of this.sockets.clients as Set<WebSocket & { silent?: boolean }>) {
        if (ws.silent) ws.terminate();
        ws.silent = true;
        ws.ping();
      }
      for (const poll of this.polls.values()) if (Date.now() - poll.seen > FORGET) poll.close();
    }, HEARTBEAT);
  }

  private connect(ws: WebSocket & { silent?: boolean }, token: string | null): void {
    const session = findSession(this.data, token);
    ws.on('error', () => ws.terminate());
    if (!session) {
      ws.send(JSON.stringify({ t: 'error', d: 'unauthorized' }));
      return ws.close();
    }
    const link: Link = { session, send: (text) => ws.send(text), close: () => ws.close() };
    const alive = () => {
      ws.silent = false;
    };
    ws.on('pong', alive);
    ws.on('message', (bytes) => {
      alive();
      this.receive(link, parse(String(bytes)));
    });
    ws.on('close', () => this.leave(link));
    this.join(link);
  }

  openPoll(session: SessionRow): { sid: string } {
    const sid = randomBytes(18).toString('base64url');
    const poll = new Poll(session, () => {
      this.polls.delete(sid);
      this.leave(poll);
    });
    this.polls.set(sid, poll);
    this.join(poll);
    return { sid };
  }

  private poll(session: SessionRow, sid: string | null): Poll {
    const poll = this.polls.get(sid ?? '');
    if (!poll || poll.session.user_id !== session.user_id) refuse(410, 'Соединение устарело');
    poll.seen = Date.now();
    return poll;
  }

  nextFrames = (session: SessionRow, query: URLSearchParams, response: ServerResponse): Promise<Frame[]> =>
    this.poll(session, query.get('sid')).next(response, query.get('t'));

  receiveAll(session: SessionRow, sid: string | null, frames: unknown): void {
    const poll = this.poll(session, sid);
    if (Array.isArray(frames)) for (const one of frames) this.receive(poll, one);
  }

  closePoll(session: SessionRow, sid: string | null): void {
    this.poll(session, sid).close();
  }

  close(): void {
    clearInterval(this.beat);
    for (const [user, links] of this.links) if (links.size) this.onPresence(user, false, Date.now());
    for (const poll of [...this.polls.values()]) poll.close();
    for (const ws of this.sockets.clients) ws.terminate();
    this.sockets.close();
  }
}

/** A device that asks again and again: frames wait for its next question, and the question waits for frames. */
class Poll implements Link {
  seen = Date.now();
  private frames: string[] = [];
  private answer: (() => void) | null = null;
  /** The latest question, and the frames that answered it. */
  private asked: string | null = null;
  private told: string[] = [];

  constructor(
    readonly session: SessionRow,
    private closed: () => void,
  ) {}

  send(text: string): void {
    this.frames.push(text);
    this.answer?.();
  }

  /** The frames since the last question; none after a long wait. */
  next(response: ServerResponse, question: string | null): Promise<Frame[]> {
    // Two questions at once: the first one's answer would reach nobody.
    this.answer?.();
    // Browsers repeat a question by themselves when its connection breaks: the answer got lost with it.
    if (question && question === this.asked) this.frames.unshift(...this.told);
    this.asked = question;
    this.told = [];
    return new Promise((resolve) => {
      const finish = () => {
        clearTimeout(timer);
        this.answer = null;
        this.seen = Date.now();
        this.told = this.frames.splice(0);
        resolve(this.told.map((text) => JSON.parse(text) as Frame));
      };
      const timer = setTimeout(finish, HOLD);
      response.once('close', () => {
        if (this.answer === finish) finish();
      });
      this.answer = finish;
      if (this.frames.length) finish();
    });
  }

  close(): void {
    this.answer?.();
    this.closed();
  }
}
