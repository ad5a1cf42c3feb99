import { LINE_KEPT, RINGS_FOR } from '#common/limits';
import type { CallEnd, CallSignal, GroupSignal } from '#common/records/calls';
import type { ServerFrames, User } from '#common/types';
import { after, ignore } from '#core/async';
import { bus } from '#core/bus';
import { type RunningCall, running, setRunning, turnTo } from '#core/calls';
import type { Events } from '#core/events';
import { socket } from '#core/net/socket';
import { haptic } from '#kit/touch';
import { Connection, type Slot } from '../media/connection';
import { Devices, switched } from '../media/devices';
import { relays } from '../media/relays';

type CallFrame = 'call:ringing' | 'call:accepted' | 'call:signal' | 'call:end';

/** How far a call is. The screen has the words. */
export type Stage = 'opening' | 'calling' | 'ringing' | 'incoming' | 'connecting' | 'connected' | 'reconnecting' | 'failed' | 'ended';

const CAMERA = { width: 1280, height: 720 };
/** For how long it shows that the connection failed, in ms. */
const FAILED = 1500;
/** Two who have agreed to talk are connected by then, or never, in ms. */
const CONNECTS = 45_000;
/** The same for two whose connection broke. */
const RECONNECTS = 30_000;
/** A camera from which nothing has come for so many ms is off. */
const BLIND = 1000;

const toWire = (signal: GroupSignal): CallSignal =>
  'candidate' in signal
    ? { type: 'ice', candidate: signal.candidate }
    : { type: signal.description.type as 'offer' | 'answer', sdp: signal.description };

function fromWire(data: CallSignal): GroupSignal {
  if (data.type === 'ice') return { candidate: data.candidate };
  return { description: typeof data.sdp === 'string' ? { type: data.type, sdp: data.sdp } : data.sdp };
}

/**
 * Tells the service that the call is over. A line that died without a word may swallow that, and the other would go on ringing:
 * so it is told again with the next connection.
 */
function hangUp(call_id: string, reason: CallEnd): void {
  const say = () => socket.send('call:end', { call_id, reason });
  say();
  if (!socket.connected) return;
  socket.reconnectNow();
  const again = () => {
    done();
    say();
  };
  const done = bus.on('ws:open', again, { signal: AbortSignal.timeout(RINGS_FOR.one) });
}

/** A call with one person. Nothing of the user goes out, and nothing of the other counts, before both have agreed to talk. */
export class OneCall implements RunningCall {
  stage: Stage;
  /** Why it ended. */
  reason?: CallEnd;
  /** It ended on this side. */
  endedHere = false;
  /** When they were first connected, in ms. */
  since = 0;
  readonly devices: Devices;
  /** What comes in. */
  readonly tracks = new Map<Slot, MediaStreamTrack>();
  /** The other's camera is on. */
  seen = false;
  private connection?: Connection;
  private readonly life = new AbortController();
  readonly signal = this.life.signal;
  /** Both want to talk. */
  agreed = false;
  /** The user is in another call, and this one waits. */
  away = false;
  /** When the line to the service was lost last, in ms. */
  private lost = 0;

  constructor(
    readonly id: string,
    readonly peer: User,
    /** It was begun as a video call. */
    public video: boolean,
    readonly outgoing: boolean,
    /** Draws the call after every change. */
    private readonly draw: (call: OneCall) => void,
  ) {
    this.stage = outgoing ? 'opening' : 'incoming';
    const send = (slot: Slot, track: MediaStreamTrack | null) => this.connection?.set(slot, track).catch(ignore);
    this.devices = new Devices({ signal: this.signal, send, changed: () => this.changed() }, CAMERA);
    setRunning('one', this);
    // Asks for the relays at once: the list is there when both have agreed to talk.
    void relays();
    this.hear('call:ringing', () => this.stage === 'calling' && this.go('ringing'));
    this.hear('call:accepted', () => {
      if (!outgoing || this.agreed) return;
      this.agree();
      this.go('connecting');
      void this.connect();
    });
    this.hear('call:signal', ({ data }) => {
      if (this.agreed) void this.connect().then((connection) => connection?.take(fromWire(data)));
    });
    // The service has lost somebody's line, and can't know that the two talk on.
    this.hear('call:end', ({ reason }) => (reason === 'lost' && this.stage === 'connected') || this.finish(reason, false));
    bus.on('ws:close', () => void (this.lost = Date.now()), { signal: this.signal });
    bus.on('ws:open', () => this.catchUp(), { signal: this.signal });
  }

  /** Frames may have been lost with the line. The service does nothing twice. */
  private catchUp(): void {
    const { stage, outgoing } = this;
    if (stage === 'incoming') this.ring();
    // After so long without a line the service has given the call up. The other isn't called once more.
    if ((stage === 'calling' || stage === 'ringing') && this.lost && Date.now() - this.lost > LINE_KEPT) return this.finish('lost', false);
    if (stage === 'calling' || stage === 'ringing') this.start();
    if (!this.agreed) return;
    if (!outgoing && !this.since) this.consent();
    // The service keeps the place for the window that speaks, and this one does.
    if (this.connection) this.connection.comeBack();
    else this.tell({ type: 'ice', candidate: null });
  }

  private start(): void {
    // Without a line `catchUp` says it: what waits in the socket would also ring for a call that was given up meanwhile.
    if (!socket.connected) return;
    socket.send('call:start', { call_id: this.id, to: this.peer.id, video: this.video });
    socket.reconnectNow();
  }

  private consent(): void {
    socket.send('call:accept', { call_id: this.id });
    socket.reconnectNow();
  }

  private tell(data: CallSignal): void {
    socket.send('call:signal', { call_id: this.id, data });
  }

  /** What only rings has no device open yet. */
  hold(): void {
    if (this.stage !== 'incoming') this.turn(true);
  }
  goOn(): void {
    this.turn(false);
  }
  private turn(away: boolean): void {
    if (away === this.away || this.signal.aborted) return;
    this.away = away;
    this.devices.hold(away).catch(ignore);
    this.changed();
  }

  /** What only rings has no microphone yet. */
  async switchMic(): Promise<boolean> {
    return !!this.devices.mic && switched(this.devices, this.signal);
  }
  applySinks(): void {
    this.changed();
  }

  /** Lets the other know that it rings here. Who isn't calling any more is answered by the end of the call. */
  ring(): void {
    socket.send('call:ringing', { call_id: this.id });
  }

  private hear<T extends CallFrame>(t: T, run: (d: ServerFrames[T]) => void): void {
    const handler = (d: ServerFrames[T]) => d.call_id === this.id && run(d);
    bus.on(`ws:${t}` as keyof Events, handler as (payload: unknown) => void, { signal: this.signal });
  }

  private go(stage: Stage): void {
    this.stage = stage;
    this.changed();
  }

  changed(): void {
    this.draw(this);
  }

  /** Opens the devices; without a microphone the call is over. Answers whether it goes on. */
  private async open(): Promise<boolean> {
    turnTo('one');
    try {
      await this.devices.open(this.video);
      this.signal.throwIfAborted();
      return true;
    } catch {
      this.finish('error');
      return false;
    }
  }

  /** Calls the other. */
  async place(): Promise<void> {
    if (!(await this.open())) return;
    this.video = this.devices.cameraOn;
    this.start();
    this.go('calling');
  }

  /** Takes an incoming call. */
  async accept(): Promise<void> {
    if (this.stage !== 'incoming') return;
    this.go('connecting');
    if (!(await this.open())) return;
    await this.connect();
    if (this.signal.aborted) return;
    this.agree();
    this.consent();
  }

  private agree(): void {
    this.agreed = true;
    this.waitFor(CONNECTS);
  }

  /** The other's page may be gone without a word: then nothing ever comes, and no connection fails. */
  private waitFor(ms: number): void {
    this.stopWaiting();
    this.stopWaiting = after(ms, () => this.follow('failed'), this.signal);
  }
  private stopWaiting = () => {};

  private connecting?: Promise<Connection | undefined>;

  private connect(): Promise<Connection | undefined> {
    this.connecting ??= relays().then((ways) => {
      if (this.signal.aborted) return undefined;
      const connection = new Connection({
        relays: ways,
        polite: !this.outgoing,
        // The first offer is the caller's.
        waits: this.outgoing ? 0 : Number.POSITIVE_INFINITY,
        send: (signal) => this.tell(toWire(signal)),
        hear: (slot, track) => {
          this.tracks.set(slot, track);
          this.changed();
        },
        changed: (state) => this.follow(state),
      });
      this.connection = connection;
      for (const [slot, track] of this.devices.sent()) connection.set(slot, track).catch(ignore);
      return connection;
    });
    return this.connecting;
  }

  private follow(state: RTCPeerConnectionState): void {
    if (state === 'connected') {
      this.stopWaiting();
      if (!this.since) {
        this.since = Date.now();
        haptic(30);
        this.watch();
      }
      this.go('connected');
    } else if (state === 'disconnected') {
      if (this.stage === 'connected') this.waitFor(RECONNECTS);
      this.go('reconnecting');
      // Without a line to the service, the other can be told only later.
      if (socket.connected) this.connection?.restart();
    } else if (state === 'failed') {
      this.go('failed');
      setTimeout(() => this.stage === 'failed' && this.finish('failed'), FAILED);
    }
  }

  /** Nothing but the pictures themselves tells that the other's camera went on or off. */
  private watch(): void {
    let bytes = 0;
    let came = 0;
    const look = async () => {
      const { connection } = this;
      if (connection?.state !== 'connected') return;
      const now = await connection.received('picture');
      if (now !== bytes) came = Date.now();
      bytes = now;
      const seen = Date.now() - came < BLIND;
      if (this.signal.aborted || seen === this.seen) return;
      this.seen = seen;
      this.changed();
    };
    const timer = setInterval(() => look().catch(ignore), 300);
    this.signal.addEventListener('abort', () => clearInterval(timer));
  }

  /** Hangs up. What nobody has answered yet goes on ringing on the user's other devices. */
  end(): void {
    this.finish('hangup', this.stage !== 'incoming');
  }

  decline(): void {
    this.finish('hangup');
  }

  private finish(reason: CallEnd, notify = true): void {
    if (this.signal.aborted) return;
    if (notify) hangUp(this.id, reason);
    this.life.abort();
    this.connection?.close();
    if (running.one === this) setRunning('one', null);
    this.reason = reason;
    this.endedHere = notify;
    // Only black is left of a picture.
    this.seen = false;
    this.go('ended');
  }
}
