import { bus } from '#core/bus';
import { type RunningCall, running, setRunning } from '#core/calls';
import type { Events } from '#core/events';
import { socket } from '#core/socket';
import type { ServerFrames, User } from '#core/types';
import { Connection, type Slot } from '../media/connection';
import { Devices } from '../media/devices';
import { relays } from '../media/relays';
import type { CallEnd, CallSignal, GroupSignal } from '../types';

type CallFrame = 'call:ringing' | 'call:accepted' | 'call:signal' | 'call:end';

/** How far a call is. The screen has the words. */
export type Stage = 'opening' | 'calling' | 'ringing' | 'incoming' | 'connecting' | 'connected' | 'reconnecting' | 'failed' | 'ended';

const CAMERA = { width: 1280, height: 720 };
/** For how long it shows that the connection failed, in ms. */
const FAILED = 1500;

const toWire = (signal: GroupSignal): CallSignal =>
  'candidate' in signal
    ? { type: 'ice', candidate: signal.candidate }
    : { type: signal.description.type as 'offer' | 'answer', sdp: signal.description };

function fromWire(data: CallSignal): GroupSignal {
  if (data.type === 'ice') return { candidate: data.candidate };
  return { description: typeof data.sdp === 'string' ? { type: data.type, sdp: data.sdp } : data.sdp };
}

/** A call with one person. Nothing of the user goes out, and nothing of the other counts, before both have agreed to talk. */
export class OneCall implements RunningCall {
  stage: Stage;
  /** Why it ended. */
  reason?: CallEnd;
  /** When they were first connected, in ms. */
  since = 0;
  readonly devices: Devices;
  /** What comes in. */
  readonly tracks = new Map<Slot, MediaStreamTrack>();
  private connection?: Connection;
  private readonly life = new AbortController();
  readonly signal = this.life.signal;
  private agreed = false;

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
    const send = (slot: Slot, track: MediaStreamTrack | null) => this.connection?.set(slot, track).catch(() => {});
    this.devices = new Devices({ signal: this.signal, send, changed: () => this.changed() }, CAMERA);
    setRunning('one', this);
    this.hear('call:ringing', () => this.stage === 'calling' && this.go('ringing'));
    this.hear('call:accepted', () => {
      if (!outgoing || this.agreed) return;
      this.agreed = true;
      this.go('connecting');
      void this.connect();
    });
    this.hear('call:signal', ({ data }) => {
      if (this.agreed) void this.connect().then((connection) => connection?.take(fromWire(data)));
    });
    this.hear('call:end', ({ reason }) => this.finish(reason, false));
    // Signals may have been lost with the line.
    bus.on('ws:open', () => this.stage === 'reconnecting' && this.connection?.restart(), { signal: this.signal });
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
    socket.send('call:start', { call_id: this.id, to: this.peer.id, video: this.video });
    this.go('calling');
  }

  /** Takes an incoming call. */
  async accept(): Promise<void> {
    if (this.stage !== 'incoming') return;
    this.go('connecting');
    if (!(await this.open())) return;
    await this.connect();
    if (this.signal.aborted) return;
    this.agreed = true;
    socket.send('call:accept', { call_id: this.id });
  }

  private connecting?: Promise<Connection | undefined>;

  private connect(): Promise<Connection | undefined> {
    this.connecting ??= relays().then((ways) => {
      if (this.signal.aborted) return undefined;
      const connection = new Connection({
        relays: ways,
        polite: !this.outgoing,
        // The first offer is the caller's.
        waits: this.outgoing ? 0 : Number.POSITIVE_INFINITY,
        send: (signal) => socket.send('call:signal', { call_id: this.id, data: toWire(signal) }),
        hear: (slot, track) => {
          this.tracks.set(slot, track);
          this.changed();
        },
        changed: (state) => this.follow(state),
      });
      this.connection = connection;
      for (const [slot, track] of this.devices.sent()) connection.set(slot, track).catch(() => {});
      return connection;
    });
    return this.connecting;
  }

  private follow(state: RTCPeerConnectionState): void {
    if (state === 'connected') {
      this.since ||= Date.now();
      this.go('connected');
    } else if (state === 'disconnected') this.go('reconnecting');
    else if (state === 'failed') {
      this.go('failed');
      setTimeout(() => this.stage === 'failed' && this.finish('failed'), FAILED);
    }
  }

  /** How many bytes of the other's camera have come: when there are no more, it is off. */
  seen = async (): Promise<number> => (await this.connection?.received('picture')) ?? 0;

  /** Hangs up, or declines. */
  end(): void {
    this.finish('hangup');
  }

  private finish(reason: CallEnd, notify = true): void {
    if (this.signal.aborted) return;
    if (notify) socket.send('call:end', { call_id: this.id, reason });
    this.life.abort();
    this.connection?.close();
    if (running.one === this) setRunning('one', null);
    this.reason = reason;
    this.go('ended');
  }
}
