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

/** The stages of a call. `screen.ts` has their texts. */
export type Stage = 'opening' | 'calling' | 'ringing' | 'incoming' | 'connecting' | 'connected' | 'reconnecting' | 'failed' | 'ended';

const CAMERA = { width: 1280, height: 720 };
/** How long "connection failed" shows, in ms. */
const FAILED = 1500;
/** If two people who have accepted aren't connected within so many ms, the call has failed. */
const CONNECTS = 45_000;
/** The same after a broken connection. */
const RECONNECTS = 30_000;
/** A camera that has sent nothing for so many ms counts as off. */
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
 * Sends the end of a call. The connection may be dead without having noticed, and the other side would go on ringing,
 * so the frame is sent again with the next connection.
 */
function hangUp(call_id: string, reason: CallEnd): void {
  const send = () => socket.send('call:end', { call_id, reason });
  send();
  if (!socket.connected) return;
  socket.reconnectNow();
  const again = () => {
    done();
    send();
  };
  const done = bus.on('ws:open', again, { signal: AbortSignal.timeout(RINGS_FOR.one) });
}

/** A private call. Before both have accepted, nothing is sent, and signals of the other side are ignored. */
export class OneCall implements RunningCall {
  stage: Stage;
  reason?: CallEnd;
  endedHere = false;
  /** When the two were first connected, in ms; 0 before. */
  since = 0;
  readonly devices: Devices;
  /** The tracks that arrive. */
  readonly tracks = new Map<Slot, MediaStreamTrack>();
  /** Whether the other person's camera is on. */
  seen = false;
  private connection?: Connection;
  private readonly life = new AbortController();
  readonly signal = this.life.signal;
  /** Both have accepted. */
  agreed = false;
  /** The user is in another call, and this one is on hold. */
  away = false;
  /** When the connection to the service was last lost, in ms. */
  private lost = 0;

  constructor(
    readonly id: string,
    readonly peer: User,
    /** Started as a video call. */
    public video: boolean,
    readonly outgoing: boolean,
    /** Runs after every change. */
    private readonly draw: (call: OneCall) => void,
  ) {
    this.stage = outgoing ? 'opening' : 'incoming';
    const send = (slot: Slot, track: MediaStreamTrack | null) => this.connection?.set(slot, track).catch(ignore);
    this.devices = new Devices({ signal: this.signal, send, changed: () => this.changed() }, CAMERA);
    setRunning('one', this);
    // Fetches the list of servers early, so that it is there when both have accepted.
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
    // `lost` means that the service has lost somebody's connection. The two may still be talking to each other.
    this.hear('call:end', ({ reason }) => (reason === 'lost' && this.stage === 'connected') || this.finish(reason, false));
    bus.on('ws:close', () => void (this.lost = Date.now()), { signal: this.signal });
    bus.on('ws:open', () => this.catchUp(), { signal: this.signal });
  }

  /** Sends everything again that may have been lost with the connection. The service ignores repetitions. */
  private catchUp(): void {
    const { stage, outgoing } = this;
    if (stage === 'incoming') this.ring();
    // After this time the service has ended the call, and sending `call:start` again would make the other side ring once more.
    if ((stage === 'calling' || stage === 'ringing') && this.lost && Date.now() - this.lost > LINE_KEPT) return this.finish('lost', false);
    if (stage === 'calling' || stage === 'ringing') this.start();
    if (!this.agreed) return;
    if (!outgoing && !this.since) this.consent();
    // Any frame tells the service that this window still has the call.
    if (this.connection) this.connection.comeBack();
    else this.sendSignal({ type: 'ice', candidate: null });
  }

  private start(): void {
    // `catchUp` sends this with the next connection. Waiting in the socket's queue, the frame would also ring for a call that
    // has ended meanwhile.
    if (!socket.connected) return;
    socket.send('call:start', { call_id: this.id, to: this.peer.id, video: this.video });
    socket.reconnectNow();
  }

  private consent(): void {
    socket.send('call:accept', { call_id: this.id });
    socket.reconnectNow();
  }

  private sendSignal(data: CallSignal): void {
    socket.send('call:signal', { call_id: this.id, data });
  }

  /** A call that only rings has no devices to pause. */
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

  /** A call that only rings has no microphone yet. */
  async switchMic(): Promise<boolean> {
    return !!this.devices.mic && switched(this.devices, this.signal);
  }
  applySinks(): void {
    this.changed();
  }

  /** Tells the caller that it rings here. If they have given up, the service answers with the end of the call. */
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

  /** Opens the devices and returns whether the call goes on. Without a microphone it ends. */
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

  /** Calls the other person. */
  async place(): Promise<void> {
    if (!(await this.open())) return;
    this.video = this.devices.cameraOn;
    this.start();
    this.go('calling');
  }

  /** Accepts an incoming call. */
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

  /** Ends the call if nothing happens in time: the other page may have been closed without a signal. */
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
        // The caller makes the first offer.
        waits: this.outgoing ? 0 : Number.POSITIVE_INFINITY,
        send: (signal) => this.sendSignal(toWire(signal)),
        onTrack: (slot, track) => {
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
      // Without a connection to the service, no signal reaches the other side: `catchUp` restarts then.
      if (socket.connected) this.connection?.restart();
    } else if (state === 'failed') {
      this.go('failed');
      setTimeout(() => this.stage === 'failed' && this.finish('failed'), FAILED);
    }
  }

  /** No signal tells whether the other camera is on, so this watches the received bytes. */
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

  /** Ends the call. Declining a call that rings leaves the user's other devices ringing. */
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
    // The last frame of an ended video is black.
    this.seen = false;
    this.go('ended');
  }
}
