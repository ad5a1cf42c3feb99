/*
 * Hands tracks from guest to guest by calling their `RoomEvents` directly, without a network.
 * `rooms` keeps one set of guests per address, and a guest's `sent` holds what it sends now:
 * `connect` delivers that to a newcomer, and `send` delivers later changes to the others.
 */
import type { User } from '#common/types';
import type { Slot } from './connection';
import type { MediaRoom, RoomEvents } from './mediaroom';

interface Guest {
  user: User;
  events: RoomEvents;
  sent: Map<Slot, { track: MediaStreamTrack; shared: boolean }>;
}

const rooms = new Map<string, Set<Guest>>();

/**
 * Replaces the media server and its client in tests: everybody who connects to the same address in this page meets.
 * The token is the user as JSON.
 */
export function openStandin(events: RoomEvents): MediaRoom {
  // Until `connect` this is an empty set of its own, so the other methods reach nobody.
  let room = new Set<Guest>();
  const me: Guest = { user: { id: 0, name: '' }, events, sent: new Map() };
  const others = () => [...room].filter((guest) => guest !== me);
  // The first guest receives and the second sends; `events` in here belongs to the receiver.
  const deliver = ({ events }: Guest, { user, sent }: Guest, slot: Slot) => {
    const one = sent.get(slot);
    if (!one) return;
    const { track, shared } = one;
    events.onTrack(user.id, slot, track, shared, (video) => {
      video.srcObject = new MediaStream([track]);
    });
  };
  return {
    async connect(url, token) {
      room = rooms.get(url) ?? new Set();
      rooms.set(url, room.add(me));
      me.user = JSON.parse(token) as User;
      for (const other of others()) {
        other.events.came(me.user);
        events.came(other.user);
        for (const slot of other.sent.keys()) deliver(me, other, slot);
      }
    },
    async send(slot, track, shared) {
      const before = me.sent.get(slot)?.track;
      me.sent.delete(slot);
      // The old track is reported as gone before its successor arrives in the same slot.
      if (before) for (const { events } of others()) events.gone(me.user.id, slot, before);
      if (track) me.sent.set(slot, { track, shared });
      for (const other of others()) deliver(other, me, slot);
    },
    setMic(on) {
      for (const other of others()) other.events.muted(me.user.id, !on);
    },
    close() {
      room.delete(me);
      for (const other of others()) other.events.left(me.user.id);
    },
  };
}
