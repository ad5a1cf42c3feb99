import type { GroupSignal } from '#common/records/calls';
import { ignore } from '#core/async';

/** Why this browser can't take part in calls; false when it can. */
export const noCalls = (): string | false => !('RTCPeerConnection' in window) && 'Звонки доступны в приложении Vantiro для Android';

/** The tracks that one device sends another: microphone, one picture (camera or screen), and the sound of a shared screen. */
export type Slot = 'mic' | 'picture' | 'sound';
const SLOTS: Slot[] = ['mic', 'picture', 'sound'];

interface Plan {
  relays: RTCIceServer[];
  /** The polite side gives way when both send an offer at once. Exactly one of the two is polite. */
  polite: boolean;
  /** For so many ms, the first offer is left to the other side, since crossing offers cost time. */
  waits?: number;
  send(signal: GroupSignal): void;
  /** A track arrives, and replaces the previous one of its slot. */
  onTrack(slot: Slot, track: MediaStreamTrack): void;
  changed(state: RTCPeerConnectionState): void;
}

/** A connection that takes longer than this (ms) is restarted. */
const PATIENCE = 8000;

/** If the other side offers while ours has been unanswered for so many ms, ours was lost. */
const LOST = 3000;

/** The fingerprint of a description is different when the other page was reloaded. */
const fingerprint = (description: RTCSessionDescriptionInit | null): string | undefined =>
  /^a=fingerprint:(.*)$/m.exec(description?.sdp ?? '')?.[1].trim();

/**
 * The connection to one other device, for private and group calls. Both sides may send offers at any time. `set`
 * chooses the tracks, before or after connecting. All steps of the negotiation run one after another in a queue.
 */
export class Connection {
  private pc: RTCPeerConnection;
  private queue: Promise<unknown> = Promise.resolve();
  private readonly tracks = new Map<Slot, MediaStreamTrack | null>();
  private readonly senders = new Map<Slot, RTCRtpSender>();
  /** The sound of a shared screen has a stream of its own: tracks in one stream are kept in sync. */
  private readonly streams = { own: new MediaStream(), screen: new MediaStream() };
  private early: RTCIceCandidateInit[] = [];
  private ignoring = false;
  /** When this side last sent its description, in ms. */
  private describedAt = 0;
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
      // The offer or its answer may have been lost.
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
      plan.onTrack(track.kind === 'video' ? 'picture' : transceiver === first ? 'mic' : 'sound', track);
    };
    return pc;
  }

  private next(step: () => unknown): void {
    this.queue = this.queue.then(() => this.closed || step()).catch((error) => this.closed || console.warn('negotiation', error));
  }

  private async offer(pc: RTCPeerConnection): Promise<void> {
    // `negotiationneeded` fires again after the present exchange.
    if (pc !== this.pc || pc.signalingState !== 'stable' || (this.waiting && !pc.remoteDescription)) return;
    await this.describe(pc);
  }

  private async describe(pc: RTCPeerConnection): Promise<void> {
    await pc.setLocalDescription();
    this.sendDescription();
  }

  private sendDescription(): void {
    const { localDescription } = this.pc;
    if (!localDescription || this.closed) return;
    this.describedAt = Date.now();
    this.plan.send({ description: localDescription.toJSON() });
  }

  /** Sends a track, or nothing, from now on. Only the first track of a slot needs a new offer. */
  async set(slot: Slot, track: MediaStreamTrack | null): Promise<void> {
    this.tracks.set(slot, track);
    const sender = this.senders.get(slot);
    if (sender) await sender.replaceTrack(track);
    else if (track && !this.closed) this.add(slot, track);
  }

  private add(slot: Slot, track: MediaStreamTrack): void {
    const { own, screen } = this.streams;
    // The receiver takes the second audio track for a screen's sound, so the microphone needs its place before.
    if (slot === 'sound' && !this.senders.has('mic')) this.senders.set('mic', this.pc.addTransceiver('audio', { streams: [own] }).sender);
    this.senders.set(slot, this.pc.addTrack(track, slot === 'sound' ? screen : own));
  }

  senderOf = (slot: Slot): RTCRtpSender | undefined => this.senders.get(slot);

  /** The bytes received so far. Video frame callbacks can't replace this: they stop while the page is hidden. */
  async received(slot: 'mic' | 'picture'): Promise<number> {
    const kind = slot === 'mic' ? 'audio' : 'video';
    let bytes = 0;
    for (const one of (await this.pc.getStats()).values()) if (one.type === 'inbound-rtp' && one.kind === kind) bytes += one.bytesReceived;
    return bytes;
  }

  /** Handles a signal of the other side. */
  take(signal: GroupSignal): void {
    this.next(() => {
      if ('description' in signal) return this.answer(signal.description);
      return signal.candidate ? this.reach(signal.candidate) : this.repeat();
    });
  }

  /** Sends an unanswered offer again. */
  private repeat(): void {
    if (this.pc.signalingState === 'have-local-offer') this.sendDescription();
  }

  /** Runs after a lost connection to the service: signals of both sides may be missing, so both send theirs again. */
  comeBack(): void {
    this.plan.send({ candidate: null });
    if (['new', 'connected'].includes(this.state)) this.next(() => this.repeat());
    else this.restart();
  }

  private async answer(description: RTCSessionDescriptionInit): Promise<void> {
    const before = fingerprint(this.pc.remoteDescription);
    if (before && before !== fingerprint(description)) {
      this.renew();
      // This answers an offer from before the reload: `renew` has started a new one.
      if (description.type === 'answer') return;
    }
    const { pc } = this;
    const offered = description.type === 'offer';
    this.ignoring = offered && pc.signalingState !== 'stable' && !this.plan.polite;
    // Our offer was probably lost with the other side's connection: it is sent again and gets answered now.
    if (this.ignoring && Date.now() - this.describedAt > LOST) this.sendDescription();
    if (this.ignoring || (!offered && pc.signalingState !== 'have-local-offer')) return;
    await pc.setRemoteDescription(description);
    if (offered) await this.describe(pc);
    for (const candidate of this.early.splice(0)) await pc.addIceCandidate(candidate).catch(ignore);
  }

  private async reach(candidate: RTCIceCandidateInit): Promise<void> {
    if (!this.pc.remoteDescription) return void this.early.push(candidate);
    await this.pc.addIceCandidate(candidate).catch((error) => this.ignoring || console.warn('candidate', error));
  }

  /** The other page was reloaded, so this side needs a new connection, too. */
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

  /** Looks for a new network path, or repeats an unanswered offer, which may have been lost. */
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
