/*
 * Holds one `Connection` for each other participant and keeps it in step with the entry in
 * `call.peers`. Frames from the service drive it: the list in `gcall:joined` and the single
 * arrivals lead to `add`, departures to `remove`, and signals go to the connection of their
 * sender. Signals that come before their sender is known wait in `early` until `add` hands them
 * over. The user's own tracks reach the others through `give`, both when a connection is created
 * and when a track changes.
 */
import type { GroupSignal, MediaState } from '#common/records/calls';
import type { User } from '#common/types';
import { ignore } from '#core/async';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { haptic } from '#kit/touch';
import { Connection, type Slot } from '../media/connection';
import type { GroupCall, Peer, Transport } from './call';
import { limit } from './share';

/**
 * Defaults for whatever a frame leaves out. They are spread first, so that announced values
 * replace them.
 */
const QUIET: MediaState = { video: false, screen: false, muted: false, deaf: false };

/** For so many ms, the polite side leaves the first offer to the other one. */
const YIELDS = 1000;

/** Connects to every participant directly, when there is no media server. */
export class Mesh implements Transport {
  private readonly connections = new Map<number, Connection>();
  /** Signals from participants that the service hasn't announced yet. */
  private readonly early = new Map<number, GroupSignal[]>();

  constructor(
    private readonly call: GroupCall,
    private readonly relays: RTCIceServer[],
  ) {
    // The connections belong to this object, so it closes them when the call ends.
    call.signal.addEventListener('abort', () => {
      for (const connection of this.connections.values()) connection.close();
    });
    call.hear('gcall:joined', ({ participants }) => {
      // The list is complete: a peer that isn't in it has left, perhaps while the socket was down.
      // Deleting entries of a Map while going through its keys is allowed.
      const named = new Set(participants.map(({ user }) => user.id));
      for (const id of call.peers.keys()) if (!named.has(id)) this.remove(id);
      for (const { user, viewer, ...media } of participants) {
        // Some services send `screen` and `deaf` only in the chat's record of the call.
        const { screen = false, deaf = false } = call.state?.participants.find(({ id }) => id === user.id) ?? {};
        // Later spreads win: the frame overrides the chat's record, which overrides the defaults.
        this.add(user, { ...QUIET, screen, deaf, ...media }, viewer);
      }
      // A repeated `gcall:joined` finds connections from before. Those still in state `new` are
      // left alone.
      for (const connection of this.connections.values()) if (connection.state !== 'new') connection.comeBack();
      call.redraw();
    });
    // `chat_id` is taken out so that it doesn't end up among the media fields of the peer.
    call.hear('gcall:peer_joined', ({ user, viewer, chat_id: _, ...media }) => {
      this.add(user, { ...QUIET, ...media }, viewer);
      call.redraw();
      haptic(10);
      if (!viewer) call.sound('join');
    });
    call.hear('gcall:peer_left', ({ user_id }) => {
      this.remove(user_id);
      call.redraw();
      call.sound('leave');
    });
    call.hear('gcall:signal', ({ from, data }) => {
      const connection = this.connections.get(from);
      // Kept in order of arrival, since a candidate is of no use before the description it belongs
      // to.
      if (connection) connection.take(data);
      else this.early.set(from, [...(this.early.get(from) ?? []), data]);
    });
    call.hear('gcall:media', ({ user_id, video, screen, muted, deaf }) => {
      const peer = call.peers.get(user_id);
      if (!peer) return;
      Object.assign(peer, { video, screen: !!screen, muted, deaf });
      call.redraw();
    });
  }

  send(slot: Slot, track: MediaStreamTrack | null): void {
    for (const connection of this.connections.values()) void this.give(connection, slot, track);
  }

  private async give(connection: Connection, slot: Slot, track: MediaStreamTrack | null): Promise<void> {
    await connection.set(slot, track).catch(ignore);
    // Comes after `set`, so that the limit applies to the sender that carries the shared screen.
    if (slot === 'picture' && this.call.sharing) await limit(connection.senderOf(slot));
  }

  /**
   * Creates the peer and its connection. For a known participant only the data is refreshed; the
   * connection, the tracks and `show` stay, so a repeated announcement doesn't interrupt anything.
   */
  private add(user: User, media: MediaState, viewer = false): void {
    const { call } = this;
    const known = call.peers.get(user.id);
    if (known) {
      Object.assign(known, { user, viewer, ...media });
      return;
    }
    const tracks = new Map<Slot, MediaStreamTrack>();
    // `show` and `onTrack` share the `tracks` map, so a later call shows the current picture. The
    // stream is replaced only when the track differs, because setting `srcObject` again would
    // restart the video.
    const show = (video: HTMLVideoElement) => {
      const picture = tracks.get('picture');
      const shown = (video.srcObject as MediaStream | null)?.getVideoTracks()[0];
      if (picture !== shown) video.srcObject = picture ? new MediaStream([picture]) : null;
    };
    const peer: Peer = { ...media, user, viewer, tracks, show, connecting: true, speaking: false, prio: false };
    call.peers.set(user.id, peer);
    // Both sides compare the same two ids, so exactly one is polite. Between 7 and 8 it is 8,
    // which waits 1000 ms for the offer of 7, or not at all if 7 is a viewer.
    const polite = (state.me?.id ?? 0) > user.id;
    const connection = new Connection({
      relays: this.relays,
      polite,
      // A viewer sends nothing, so there is no offer to wait for.
      waits: polite && !viewer ? YIELDS : 0,
      send: (data) => socket.send('gcall:signal', { chat_id: call.chatId, to: user.id, data }),
      onTrack: (slot, track) => {
        tracks.set(slot, track);
        if (slot !== 'picture') call.players.play(user.id, slot, track);
        call.redraw();
      },
      changed: (now) => {
        // Every state but `connected` counts as connecting, even `failed`, because a restart
        // follows at once.
        peer.connecting = now !== 'connected';
        if (now === 'failed') connection.restart();
        call.redraw();
      },
    });
    this.connections.set(user.id, connection);
    // `give` calls `set` before its first pause, so the own tracks are handed over before the
    // early signals are taken below.
    if (!call.viewer) for (const [slot, track] of call.devices.sent()) void this.give(connection, slot, track);
    for (const signal of this.early.get(user.id) ?? []) connection.take(signal);
    this.early.delete(user.id);
  }

  /**
   * Also works for an unknown id. Waiting signals are dropped too, or they would reach a new
   * connection if the same user came back.
   */
  private remove(id: number): void {
    this.connections.get(id)?.close();
    this.connections.delete(id);
    this.early.delete(id);
    this.call.peers.delete(id);
    this.call.players.forget(id);
  }
}
