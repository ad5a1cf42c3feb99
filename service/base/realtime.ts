import type { Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { inspect } from 'node:util';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Frame, ServerFrames } from '#common/types';
import { Allowance } from './allowance';
import { causedBy, causer } from './context';
import type { Database } from './database';
import type { Guests, Person, Session } from './guests';
import type { Later } from './later';
import { Refusal } from './refusal';
import type { Body } from './routes';
import type { Events, Happenings } from './service';

declare module './service' {
  interface Happenings {
    /** Somebody's first connection came, or their last one ended. */
    presence: { user_id: number; online: boolean; at: number };
    /** The last connection of one device ended. */
    'device left': Session;
    /** A window of the application has connected, or its connection is gone. */
    connected: Link;
    disconnected: Link;
  }
}

/** One way to a device: a WebSocket or a session of polls. */
export interface Link {
  session: Session;
  send(...texts: string[]): void;
  close(): void;
}

interface Letter {
  link: Link;
  text: string;
}

/** A frame from a client. It gets no answer: one that isn't allowed just has no effect. */
export interface FrameCall {
  me: Person;
  session: Session;
  /** The one window that sent it: several may share a session. */
  link: Link;
  body: Body;
}

const HEARTBEAT = 30_000;
/** Long enough for the answer to a send to overtake the frame. */
const LATE = 12;
/** Somebody counts as gone after so many ms without a connection: a page that reloads is back sooner. */
const AWAY_AFTER = 1500;
/** Those who come online within so many ms are announced together: after a restart that is everybody. */
const ARRIVING = 150;

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/** Windows that one person has open on all devices. Whoever opens more loses the oldest: each is told everything. */
const MOST_LINKS = 50;
/** Frames of one device: a call of many begins with some hundreds. */
const AT_ONCE = 2000;
const A_SECOND = 300;

/** The realtime channel: who is connected, what they are told, and what they tell. */
export class Realtime {
  private links = new Map<number, Set<Link>>();
  private sockets = new WebSocketServer({ noServer: true, maxPayload: 1 << 16 });
  private beat?: NodeJS.Timeout;
  private queue: Letter[] = [];
  private arriving: number[] = [];
  private held = false;
  private turn = false;
  private ears = new Map<string, (call: FrameCall) => void>();
  private heard = new Allowance(AT_ONCE, A_SECOND);

  constructor(
    private db: Database,
    private guests: Guests,
    private events: Events,
    private later: Later,
    private print: (text: string) => void,
  ) {}

  /** What to do with a type of frame that clients send. Like a request it is one transaction. */
  hear(t: string, run: (call: FrameCall) => void): void {
    this.ears.set(t, run);
  }

  online = (userId: number): boolean => this.links.has(userId);

  /** Everybody who has a device connected. */
  connected = (): number[] => [...this.links.keys()];

  /**
   * Tells people something, on all their devices but the one that knows, as soon as what it rests on is kept. Where it
   * differs from reader to reader, a function makes it for each.
   */
  send<T extends keyof ServerFrames>(
    users: Iterable<number>,
    t: T,
    d: ServerFrames[T] | ((reader: number) => ServerFrames[T]),
    except?: Session,
  ): void {
    const letters: Letter[] = [];
    let last: unknown;
    let text = '';
    for (const user of users) {
      const links = this.links.get(user);
      if (!links) continue;
      const record = typeof d === 'function' ? (d as (reader: number) => ServerFrames[T])(user) : d;
      // Most of the time all get the same record.
      if (!text || record !== last) text = JSON.stringify({ t, d: record });
      last = record;
      for (const link of links) if (link.session.id !== except?.id) letters.push({ link, text });
    }
    if (!letters.length) return;
    // Every other message comes after the answer to the request that sent it: clients must cope with both orders.
    // A chat's end always does, or the device that ended it would be surprised by it.
    const mine = causer();
    const reader = letters.find(({ link }) => link.session.user_id !== mine)?.link.session.user_id;
    this.post(letters, t === 'chat_removed' || (t === 'message' && (this.turn = !this.turn)), reader);
  }

  /** Tells the one device that asked for something. */
  answer<T extends keyof ServerFrames>(session: Session, t: T, d: ServerFrames[T]): void {
    const links = this.linksOf(session.user_id).filter((link) => link.session.id === session.id);
    this.pass(links, t, d);
  }

  /** Tells single windows of the application. */
  pass<T extends keyof ServerFrames>(links: Iterable<Link>, t: T, d: ServerFrames[T]): void {
    const text = JSON.stringify({ t, d });
    this.post([...links].map((link) => ({ link, text })));
  }

  /** The windows that somebody has open. */
  linksOf = (userId: number): Link[] => [...(this.links.get(userId) ?? [])];

  private post(letters: Letter[], late = false, reader?: number): void {
    this.db.afterwards(() => {
      for (const letter of letters) this.queue.push(letter);
      if (this.held) return;
      if (!late) return this.drain();
      this.held = true;
      this.later.after(LATE, () => this.drain());
    }, reader);
  }

  private drain(): void {
    this.held = false;
    const texts = new Map<Link, string[]>();
    for (const { link, text } of this.queue.splice(0)) {
      const known = texts.get(link);
      if (known) known.push(text);
      else texts.set(link, [text]);
    }
    for (const [link, all] of texts) link.send(...all);
  }

  /** Tells of those who have come since the last time. */
  private welcome(): void {
    const at = Date.now();
    this.held = true;
    for (const user_id of this.arriving.splice(0)) if (this.online(user_id)) this.tell('presence', { user_id, online: true, at });
    this.drain();
  }

  join(link: Link): void {
    const user_id = link.session.user_id;
    const links = this.links.get(user_id);
    const [oldest] = links ?? [];
    if (links && links.size >= MOST_LINKS) {
      oldest.close();
      this.leave(oldest);
    }
    if (links) links.add(link);
    else {
      this.links.set(user_id, new Set([link]));
      if (!this.arriving.length) this.later.after(ARRIVING, () => this.welcome());
      this.arriving.push(user_id);
    }
    this.tell('connected', link);
  }

  leave(link: Link): void {
    const { session } = link;
    const { user_id } = session;
    const links = this.links.get(user_id);
    if (!links?.delete(link)) return;
    const last = !links.size;
    if (last) this.links.delete(user_id);
    this.tell('disconnected', link);
    const at = Date.now();
    this.later.after(AWAY_AFTER, () => {
      const there = this.linksOf(user_id);
      if (!there.some((other) => other.session.id === session.id)) this.tell('device left', session);
      if (last && !there.length) this.tell('presence', { user_id, online: false, at });
    });
  }

  private tell<T extends keyof Happenings>(name: T, what: Happenings[T]): void {
    try {
      this.db.transaction(() => this.events.tell(name, what), { light: name === 'presence' });
    } catch (error) {
      this.print(`${name}: ${inspect(error)}`);
    }
  }

  /** Ends the connections of a session that is over. Nobody waits for the device: its line may be dead, or it may not want to go. */
  end(session: Session): void {
    this.db.afterwards(() => {
      for (const link of this.linksOf(session.user_id)) {
        if (link.session.id !== session.id) continue;
        link.send(JSON.stringify({ t: 'error', d: 'unauthorized' }));
        link.close();
        this.leave(link);
      }
    });
  }

  receive(link: Link, frame: unknown): void {
    const { id } = link.session;
    this.heard.take(id);
    if (this.heard.wait(id, 0)) {
      // It talks so much that others would have to wait. The application comes back by itself.
      link.close();
      return this.leave(link);
    }
    const { t, d } = (frame ?? {}) as Partial<Frame>;
    if (t === 'ping') return link.send('{"t":"pong","d":{}}');
    const run = typeof t === 'string' && this.ears.get(t);
    if (!run || !d || typeof d !== 'object') return;
    try {
      const { user_id } = link.session;
      const hear = () => {
        const me = this.db.get('users', user_id);
        if (me) run({ me, session: link.session, link, body: d as Body });
      };
      causedBy(user_id, () => this.db.transaction(hear));
    } catch (error) {
      if (!(error instanceof Refusal)) this.print(`Frame ${t}: ${inspect(error)}`);
    }
  }

  listen(server: Server): void {
    server.on('upgrade', (request, socket, head) => {
      const [path, query] = (request.url ?? '').split('?');
      if (path !== '/ws') return socket.destroy();
      this.sockets.handleUpgrade(request, socket, head, (ws) => this.connect(ws, socket, new URLSearchParams(query).get('token')));
    });
    this.beat = setInterval(() => {
      for (const ws of this.sockets.clients as Set<WebSocket & { silent?: boolean }>) {
        if (ws.silent) ws.terminate();
        ws.silent = true;
        ws.ping();
      }
    }, HEARTBEAT);
  }

  private connect(ws: WebSocket & { silent?: boolean }, socket: Duplex, token: string | null): void {
    ws.on('error', () => ws.terminate());
    const session = this.guests.find(token)?.session;
    if (!session) {
      ws.send(JSON.stringify({ t: 'error', d: 'unauthorized' }));
      return ws.close();
    }
    const send = (...texts: string[]) => {
      if (texts.length > 1) socket.cork();
      for (const text of texts) ws.send(text);
      socket.uncork();
    };
    const link: Link = { session, send, close: () => ws.close() };
    const alive = () => {
      ws.silent = false;
    };
    ws.on('pong', alive);
    ws.on('message', (bytes) => {
      alive();
      if (this.links.get(session.user_id)?.has(link)) this.receive(link, parse(String(bytes)));
    });
    ws.on('close', () => this.leave(link));
    this.join(link);
  }

  close(): void {
    clearInterval(this.beat);
    const there = this.connected();
    // Everybody goes at once: nobody has to hear of the others any more, only the areas do.
    this.links.clear();
    for (const user_id of there) this.tell('presence', { user_id, online: false, at: Date.now() });
    for (const ws of this.sockets.clients) ws.terminate();
    this.sockets.close();
  }
}
