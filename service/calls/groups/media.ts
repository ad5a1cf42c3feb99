import type { CallRights, GroupSignal, MediaState, SwitchedOff } from '#common/records/calls';
import * as check from '../../base/check';
import type { Body } from '../../base/routes';
import type { Service } from '../../base/service';
import { onlookers } from '../places';
import { type FromRoom, hearRoom, leaveRoom, type Participant, type Room, tellRoom, tellState } from '../rooms';
import { missedOrders } from './orders';

/** What a participant sends, without what they may not. */
export function mediaOf(body: Body, { can_speak, can_video, can_stream }: CallRights): MediaState {
  const screen = !!body.screen && !!can_stream;
  return {
    video: !!body.video && (screen || !!can_video),
    screen,
    muted: !!body.muted || !can_speak,
    deaf: !!body.deaf,
    recording: !!body.recording,
  };
}

/** Tells the others what a participant sends. */
export function show(service: Service, room: Room, one: Participant, media: MediaState): void {
  // Clients repeat this after each joining, mostly without a change.
  const same = JSON.stringify(media) === JSON.stringify(one.media);
  one.media = media;
  tellRoom(service, room, 'gcall:media', () => ({ chat_id: room.id, user_id: one.user.id, ...media }), one.user.id);
  if (!same) tellState(service, room);
}

/** Frames about what participants send, and the signals by which their devices connect. */
export function media(service: Service): void {
  const { realtime } = service;
  const hear = (t: string, run: FromRoom) =>
    hearRoom(service, t, (room, me, body) => {
      // A frame shows that the connection works, so earlier orders have arrived.
      missedOrders(service, room.id, me.user.id);
      run(room, me, body);
    });
  hear('gcall:leave', (room, { user }) => leaveRoom(service, room, user.id));
  hear('gcall:signal', (room, { user }, body) => {
    const link = room.people.get(check.id(body.to, 'Кому'))?.link;
    const data = check.fields(body.data, 'Соединение') as unknown as GroupSignal;
    if (link) realtime.pass([link], 'gcall:signal', { chat_id: room.id, from: user.id, data });
  });
  hear('gcall:media', (room, me, body) => {
    const { mic, sound, camera } = (body.off ?? {}) as Partial<SwitchedOff>;
    me.off = { mic: !!mic, sound: !!sound, camera: !!camera };
    show(service, room, me, mediaOf(body, me.rights));
  });
  hear('gcall:speak', (room, me, body) => {
    Object.assign(me, { speaking: !!body.on, heard: Date.now() });
    const frame = { chat_id: room.id, user_id: me.user.id, on: me.speaking };
    // The page of a server shows who speaks in its channels, also to those outside.
    if (room.id < 0) realtime.send(onlookers(service, room.id), 'gcall:speak', frame);
    else tellRoom(service, room, 'gcall:speak', () => frame, me.user.id);
  });
}
