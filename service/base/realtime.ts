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
    /** Sent with somebody's first connection, and after their last one has ended. */
    presence: { user_id: number; online: boolean; at: number };
    /** The last connection of a device has ended. */
    'device left': Session;
    /** A window of the application has connected or disconnected. */
    connected: Link;
    disconnected: Link;
  }
}

/** The connection of one window: a WebSocket, or a `Poll`. */
export interface Link {
  session: Session;
  send(...texts: string[]): void;
  close(): void;
}

interface Letter {
  link: Link;
  text: string;
}

/** A frame from a client. It gets no answer: when it isn't allowed, nothing happens. */
export interface FrameCall {
  me: Person;
  session: Session;
  /** The window that sent it: several windows may share a session. */
  link: Link;
  body: Body;
}

const HEARTBEAT = 30_000;
/** Some frames wait so many ms, so that the answer to the request overtakes them. */
const LATE = 12;
/** Somebody is offline after so many ms without a connection: a page that reloads is back sooner. */
const AWAY_AFTER = 1500;
/** People who connect within so many ms are announced together: after a restart, all connect at once. */
const ARRIVING = 150;

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/** Windows that one person can have open. One more closes the oldest, since each gets all frames. */
const MOST_LINKS = 50;
/** Frames that one device may send: joining a large call takes some hundreds. */
const AT_ONCE = 2000;
const A_SECOND = 300;

/** The realtime channel: who is connected, and the frames to and from them. */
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

  /** Registers the handler of a type of frame from clients. It runs in one transaction. */
  hear(t: string, run: (call: FrameCall) => void): void {
    this.ears.set(t, run);
  }

  online = (userId: number): boolean => this.links.has(userId);

  /** The ids of everybody who is connected. */
  connected = (): number[] => [...this.links.keys()];

  /**
   * Sends a frame to all devices of these people, except the session `except`, once the current transaction is kept. A function as
   * `d` makes the record for each reader.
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
      // Usually all readers get the same record, so it is turned into text once.
      if (!text || record !== last) text = JSON.stringify({ t, d: record });
      last = record;
      for (const link of links) if (link.session.id !== except?.id) letters.push({ link, text });
    }
    if (!letters.length) return;
    // The answer to a request and the frame of its message come in either order in production. Every second one is sent late here,
    // so that clients cope with both. `chat_removed` is always late: otherwise the device that deleted the chat would take it for
    // somebody else's doing.
    const mine = causer();
    const reader = letters.find(({ link }) => link.session.user_id !== mine)?.link.session.user_id;
    this.post(letters, t === 'chat_removed' || (t === 'message' && (this.turn = !this.turn)), reader);
  }

  /** Sends a frame to one session. */
  answer<T extends keyof ServerFrames>(session: Session, t: T, d: ServerFrames[T]): void {
    const links = this.linksOf(session.user_id).filter((link) => link.session.id === session.id);
    this.pass(links, t, d);
  }

  /** Sends a frame to single windows. */
  pass<T extends keyof ServerFrames>(links: Iterable<Link>, t: T, d: ServerFrames[T]): void {
    const text = JSON.stringify({ t, d });
    this.post([...links].map((link) => ({ link, text })));
  }

  /** The open windows of a person. */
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

  /** Announces those who have connected since the last time. */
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

  /** Closes the connections of a session that has ended, without waiting for the device to agree. */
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
      // Too many frames would make others wait. The application reconnects by itself.
      link.close();
      return this.leave(link);
    }
    const { t, d } = (frame ?? {}) as Partial<Frame>;
    if (t === 'ping') return link.send('{"t":"pong","d":{}}');
    const run = typeof t === 'string' && this.ears.get(t);
    if (!run || !d || typeof d !== 'object') return;
    try {
      const { user_id } = link.session;
      const handle = () => {
        const me = this.db.get('users', user_id);
        if (me) run({ me, session: link.session, link, body: d as Body });
      };
      causedBy(user_id, () => this.db.transaction(handle));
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
    // All are disconnected at once, so only the areas hear of it, not the people.
    this.links.clear();
    for (const user_id of there) this.tell('presence', { user_id, online: false, at: Date.now() });
    for (const ws of this.sockets.clients) ws.terminate();
    this.sockets.close();
  }
}
