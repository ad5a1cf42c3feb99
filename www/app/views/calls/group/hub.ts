import type { User } from '#common/types';
import { api } from '#core/api';
import { state } from '#core/state';
import { toast } from '#kit/toast';
import type { Slot } from '../media/connection';
import type { MediaRoom, OpenRoom } from '../media/mediaroom';
import type { GroupCall, Peer, Transport } from './call';

/** Sends the user's tracks once, to a media server, and receives all others from there. */
export class Hub implements Transport {
  readonly served = true;
  private readonly room: MediaRoom;
  private inside = false;

  constructor(
    private readonly call: GroupCall,
    open: OpenRoom,
  ) {
    const { peers, players } = call;
    this.room = open({
      came: (user) => this.add(user),
      left(id) {
        peers.delete(id);
        players.forget(id);
        call.redraw();
      },
      onTrack: (id, slot, track, shared, show) => {
        const peer = peers.get(id);
        if (!peer) return;
        peer.tracks.set(slot, track);
        if (slot === 'picture') Object.assign(peer, { show, video: true, screen: shared });
        else players.play(id, slot, track);
        call.redraw();
      },
      gone(id, slot, track) {
        const peer = peers.get(id);
        // A newer track may have replaced this one already.
        if (!peer || peer.tracks.get(slot) !== track) return;
        peer.tracks.delete(slot);
        if (slot === 'picture') Object.assign(peer, { show: clear, video: false, screen: false });
        else players.forget(id, slot);
        call.redraw();
      },
      muted(id, muted) {
        const peer = peers.get(id);
        if (peer) peer.muted = muted;
        call.redraw();
      },
      speaking(ids) {
        for (const [id, peer] of peers) peer.speaking = ids.includes(id);
        call.speak(ids.includes(state.me?.id ?? 0));
        call.redraw();
      },
      allowed: () => this.sendAll(),
      lost: () => call.end(),
    });
    call.hear('gcall:joined', () => this.sendAll());
    call.hear('gcall:media', () => call.redraw());
    call.signal.addEventListener('abort', () => this.room.close());
  }

  private add(user: User): void {
    const { mode, hostId, peers, state } = this.call;
    const known = peers.get(user.id);
    if (known) return void Object.assign(known, { user });
    const { deaf = false, prio = false, recording } = state?.participants.find(({ id }) => id === user.id) ?? {};
    const viewer = mode === 'stream' && user.id !== hostId;
    const media = { video: false, screen: false, muted: false, deaf, recording };
    const peer: Peer = { ...media, user, viewer, connecting: false, speaking: false, prio, tracks: new Map(), show: clear };
    peers.set(user.id, peer);
    this.call.redraw();
  }

  /** Connects to the media server, after the service has let the user join. */
  async connect(): Promise<void> {
    const { call, room } = this;
    const { chatId: chat_id, mode, devices, signal } = call;
    const access = await api.post<{ url: string; token: string; can_publish: boolean }>('/api/live/token', { chat_id, mode }, { signal });
    await room.connect(access.url, access.token);
    signal.throwIfAborted();
    if (call.viewer) return;
    this.inside = true;
    if (access.can_publish) return void (await Promise.all(devices.sent().map(([slot, track]) => track && this.pass(slot, track))));
    // With a token that only allows listening, no track would reach anybody.
    call.rights = { ...call.rights, can_speak: false, can_video: false, can_stream: false };
    devices.close();
  }

  /**
   * Sends all tracks again after the user's rights have changed. The service and the media server announce that in any
   * order, and the media server refuses tracks until it knows.
   */
  private async sendAll(): Promise<void> {
    const { viewer, noSpeak, devices, signal } = this.call;
    if (!this.inside || viewer) return;
    if (!noSpeak && !devices.mic) await devices.switchMic().catch(() => signal.aborted || toast('Нет доступа к микрофону'));
    for (const [slot, track] of devices.sent()) if (track) this.send(slot, track);
  }

  private async pass(slot: Slot, track: MediaStreamTrack | null): Promise<void> {
    const { noSpeak, devices } = this.call;
    // The media server refuses a microphone from somebody without the right to speak.
    if (this.inside && !(slot === 'mic' && noSpeak)) await this.room.send(slot, track, devices.sharing);
  }

  send(slot: Slot, track: MediaStreamTrack | null): void {
    this.pass(slot, track).catch((error) => console.warn('media server', error));
  }

  setMic(on: boolean): void {
    this.room.setMic(on);
  }
}

function clear(video: HTMLVideoElement): void {
  if (video.srcObject) video.srcObject = null;
}
