import type { GroupSignal } from '#common/records/calls';
import { ignore } from '#core/async';

/** Why this browser takes part in no calls; false when it can. */
export const noCalls = (): string | false => !('RTCPeerConnection' in window) && 'Звонки доступны в приложении Vantiro для Android';

/** What one device sends another: its microphone, one picture, and the sound that goes with a shared screen. */
export type Slot = 'mic' | 'picture' | 'sound';
const SLOTS: Slot[] = ['mic', 'picture', 'sound'];

interface Plan {
  relays: RTCIceServer[];
  /** Gives way when both sides offer at once. Of two, exactly one does. */
  polite: boolean;
  /** For how many ms the first offer is left to the other side. Offers that cross cost time. */
  waits?: number;
  send(signal: GroupSignal): void;
  /** Something comes in. A new track takes the place of the one before. */
  hear(slot: Slot, track: MediaStreamTrack): void;
  changed(state: RTCPeerConnectionState): void;
}

/** A connection that doesn't stand by then looks for another way, in ms. */
const PATIENCE = 8000;

/** An offer that has waited for so many ms was lost, if the other side makes one of its own. */
const LOST = 3000;

/** Tells whether a description comes from the device that was there before, or from one that began anew. */
const fingerprint = (description: RTCSessionDescriptionInit | null): string | undefined =>
  /^a=fingerprint:(.*)$/m.exec(description?.sdp ?? '')?.[1].trim();

/**
 * The way from this device to another one, for calls of two and of many. Both sides may offer at any time; what each
 * sends is set by `set`, before or after the connection stands. Everything that changes the negotiation waits in one queue.
 */
export class Connection {
  private pc: RTCPeerConnection;
  private queue: Promise<unknown> = Promise.resolve();
  private readonly tracks = new Map<Slot, MediaStreamTrack | null>();
  private readonly senders = new Map<Slot, RTCRtpSender>();
  /** Microphone and picture belong together, the sound of a screen is apart. */
  private readonly streams = { own: new MediaStream(), screen: new MediaStream() };
  private early: RTCIceCandidateInit[] = [];
  private ignoring = false;
  /** When this side has last described itself, in ms. */
  private told = 0;
  private closed = false;
  private waiting: boolean;
  private readonly timers: ReturnType<typeof setTimeout>[] = [];

  constructor(private readonly plan: Plan) {
    const { waits = 0 } = plan;
    this.waiting = waits > 0;
    this.pc = this.open();
    const begin = () => {
      this.waiting = false;
      if (this.senders.size) this.next(() => this.offer(this.pc));
    };
    if (Number.isFinite(waits) && waits) this.timers.push(setTimeout(begin, waits));
    const look = () => {
      const { remoteDescription, signalingState } = this.pc;
      // An offer without an answer may have been lost.
      if ((remoteDescription || signalingState === 'have-local-offer') && ['new', 'connecting', 'disconnected'].includes(this.state))
        this.restart();
    };
    this.timers.push(setInterval(look, PATIENCE));
  }

  get state(): RTCPeerConnectionState {
    return this.pc.connectionState;
  }

  private open(): RTCPeerConnection {
    const { plan } = this;
    const pc = new RTCPeerConnection({ iceServers: plan.relays });
    const current = () => pc === this.pc && !this.closed;
    pc.onnegotiationneeded = () => this.next(() => this.offer(pc));
    pc.onicecandidate = ({ candidate }) => {
      if (candidate?.candidate && current()) plan.send({ candidate: candidate.toJSON() });
    };
    pc.onconnectionstatechange = () => current() && plan.changed(pc.connectionState);
    pc.ontrack = ({ track, transceiver }) => {
      if (!current()) return;
      const first = pc.getTransceivers().find(({ receiver }) => receiver.track.kind === 'audio');
      plan.hear(track.kind === 'video' ? 'picture' : transceiver === first ? 'mic' : 'sound', track);
    };
    return pc;
  }

  private next(step: () => unknown): void {
    this.queue = this.queue.then(() => this.closed || step()).catch((error) => this.closed || console.warn('negotiation', error));
  }

  private async offer(pc: RTCPeerConnection): Promise<void> {
    // The browser asks again once the present exchange is over.
    if (pc !== this.pc || pc.signalingState !== 'stable' || (this.waiting && !pc.remoteDescription)) return;
    await this.describe(pc);
  }

  private async describe(pc: RTCPeerConnection): Promise<void> {
    await pc.setLocalDescription();
    this.tell();
  }

  private tell(): void {
    const { localDescription } = this.pc;
    if (!localDescription || this.closed) return;
    this.told = Date.now();
    this.plan.send({ description: localDescription.toJSON() });
  }

  /** Sends a track from now on, or nothing. Only what was never sent before takes a new offer. */
  async set(slot: Slot, track: MediaStreamTrack | null): Promise<void> {
    this.tracks.set(slot, track);
    const sender = this.senders.get(slot);
    if (sender) await sender.replaceTrack(track);
    else if (track && !this.closed) this.add(slot, track);
  }

  private add(slot: Slot, track: MediaStreamTrack): void {
    const { own, screen } = this.streams;
    // The other side takes the second sound for that of a screen.
    if (slot === 'sound' && !this.senders.has('mic')) this.senders.set('mic', this.pc.addTransceiver('audio', { streams: [own] }).sender);
    this.senders.set(slot, this.pc.addTrack(track, slot === 'sound' ? screen : own));
  }

  /** For limits on what is sent. */
  senderOf = (slot: Slot): RTCRtpSender | undefined => this.senders.get(slot);

  /** How many bytes have come of something: frame callbacks stop while the page is hidden. */
  async received(slot: 'mic' | 'picture'): Promise<number> {
    const kind = slot === 'mic' ? 'audio' : 'video';
    let bytes = 0;
    for (const one of (await this.pc.getStats()).values()) if (one.type === 'inbound-rtp' && one.kind === kind) bytes += one.bytesReceived;
    return bytes;
  }

  /** What the other side has told. */
  take(signal: GroupSignal): void {
    this.next(() => {
      if ('description' in signal) return this.answer(signal.description);
      return signal.candidate ? this.reach(signal.candidate) : this.repeat();
    });
  }

  /** What this side has offered, and nobody has answered. */
  private repeat(): void {
    if (this.pc.signalingState === 'have-local-offer') this.tell();
  }

  /** This device had no line to the service: what either side has offered meanwhile is lost, and told again. */
  comeBack(): void {
    this.plan.send({ candidate: null });
    if (['new', 'connected'].includes(this.state)) this.next(() => this.repeat());
    else this.restart();
  }

  private async answer(description: RTCSessionDescriptionInit): Promise<void> {
    const before = fingerprint(this.pc.remoteDescription);
    if (before && before !== fingerprint(description)) {
      this.renew();
      // Whoever answers an offer that was meant for the device before gets a new one.
      if (description.type === 'answer') return;
    }
    const { pc } = this;
    const offered = description.type === 'offer';
    this.ignoring = offered && pc.signalingState !== 'stable' && !this.plan.polite;
    // Whoever comes back from a lost line never got what this side has offered, and answers it now.
    if (this.ignoring && Date.now() - this.told > LOST) this.tell();
    if (this.ignoring || (!offered && pc.signalingState !== 'have-local-offer')) return;
    await pc.setRemoteDescription(description);
    if (offered) await this.describe(pc);
    for (const candidate of this.early.splice(0)) await pc.addIceCandidate(candidate).catch(ignore);
  }

  private async reach(candidate: RTCIceCandidateInit): Promise<void> {
    if (!this.pc.remoteDescription) return void this.early.push(candidate);
    await this.pc.addIceCandidate(candidate).catch((error) => this.ignoring || console.warn('candidate', error));
  }

  /** The device at the other end began anew, and so does this one. */
  private renew(): void {
    this.pc.close();
    this.early = [];
    this.senders.clear();
    this.pc = this.open();
    for (const slot of SLOTS) {
      const track = this.tracks.get(slot);
      if (track) this.add(slot, track);
    }
  }

  /** Looks for another way. After a lost line, signals may be missing on either side. */
  restart(): void {
    this.next(() => {
      if (this.pc.signalingState === 'have-local-offer') this.repeat();
      else this.pc.restartIce();
    });
  }

  close(): void {
    this.closed = true;
    for (const timer of this.timers) clearTimeout(timer);
    this.pc.close();
  }
}
