import { plural } from '#common/format';
import { RINGS_FOR } from '#common/limits';
import type { CallMode } from '#common/types';
import * as check from '../../base/check';
import type { Link } from '../../base/realtime';
import { Refusal, refuse } from '../../base/refusal';
import type { Body } from '../../base/routes';
import type { Service } from '../../base/service';
import { faceOf } from '../../people/records';
import type { UserRow } from '../../people/tables';
import { MOST, mediaServer } from '../mediaserver';
import { chatOf, leads, onlookers, type Place, placeFor, rightsIn } from '../places';
import { ringsOf } from '../rings';
import { type Participant, type Room, roomsOf, rowOf, seatKey, tellRoom, tellState } from '../rooms';
import { mediaOf } from './media';
import { give, missedOrders } from './orders';

declare module '../../base/service' {
  interface Happenings {
    /** A group call has begun. The id of a voice channel is negative. */
    'talk begins': { chat_id: number };
  }
}

const MODES = ['call', 'room', 'stream'] as const;

/** Whether a call has no place left. `limit` is that of a voice channel, 0 for none. */
export const isFull = (service: Service, id: number, mode: CallMode, limit = 0): boolean =>
  (roomsOf(service).get(id)?.people.size ?? 0) >= Math.min(limit || Infinity, mediaServer(service) ? Infinity : MOST[mode]);

/** People join voice rooms and voice channels unasked, so these never ring. */
const isOpen = (placeId: number, mode: unknown): boolean => mode === 'room' || placeId < 0;

/** Handles `gcall:join`, which joins a call or begins it. */
export function joining(service: Service): void {
  service.realtime.hear('gcall:join', ({ me, link, body }) => {
    try {
      join(service, me, link, body);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      service.realtime.pass([link], 'gcall:error', { chat_id: body.chat_id as number, error: error.message });
    }
  });
}

function join(service: Service, me: UserRow, link: Link, body: Body): void {
  const { db, events, realtime, timers } = service;
  const id = chatOf(body);
  const isOver = (reason?: string) => realtime.pass([link], 'gcall:ended', { chat_id: id, reason });
  const missed = missedOrders(service, id, me.id);
  if (body.back && missed.some(({ order }) => order === 'kick')) return isOver('kicked');
  const place = placeFor(service, id, me);
  const before = roomsOf(service).get(id);
  // A client that comes back after its call has ended must not begin a new one, which would ring for everybody.
  if (body.again && !before && !isOpen(id, body.mode)) {
    realtime.pass([link], 'gcall:state', { chat_id: id, state: null });
    return isOver();
  }
  const video = !!body.video;
  const room = before ?? begin(service, id, me, check.oneOf(body.mode, MODES, 'Вид звонка'), video, place);
  const row = rowOf(service, room);
  const { mode, host } = row;
  const known = room.people.get(me.id);
  if (!known && isFull(service, id, mode, place.most)) refuse(409, 'В звонке уже нет места');
  const elsewhere = !!known?.link && known.link.session.id !== link.session.id;
  // While this device was offline, its user has gone on with the call on another one.
  if (body.back && elsewhere) return isOver('on device');
  // The call moves to this window, and the other one learns of it. After a lost connection both are the same.
  if (known?.link && known.link !== link) {
    realtime.pass([known.link], 'gcall:ended', { chat_id: id, reason: elsewhere ? 'on device' : 'in window' });
    if (elsewhere) tellRoom(service, room, 'gcall:peer_left', () => ({ chat_id: id, user_id: me.id }), me.id);
  }
  const viewer = mode === 'stream' && host !== me.id;
  const rights = rightsIn(place, mode, viewer);
  const participant: Participant = {
    user: me,
    prio: leads(place, id),
    link,
    viewer,
    speaking: false,
    heard: Date.now(),
    media: known?.media ?? mediaOf({ video }, rights),
    off: known?.off,
    rights,
  };
  room.people.set(me.id, participant);
  timers.cancel('place in call lost', seatKey(room, me.id));
  if (room.people.size > row.most) db.change('group_calls', row, { most: room.people.size });
  letIn(service, room, participant);
  if (known || body.back) for (const order of missed) give(service, order);
  if (known && !elsewhere) return;
  if (before && mode === 'call' && id > 0) events.tell('ring over', { call: `group ${id}`, chat_id: id, user_id: me.id });
  events.tell('talk changes', { chat_id: id });
  const { media } = participant;
  tellRoom(service, room, 'gcall:peer_joined', (reader) => ({ chat_id: id, user: faceOf(service, me, reader), viewer, ...media }), me.id);
  tellState(service, room);
}

/** Begins a call, and rings for the others. */
function begin(service: Service, id: number, me: UserRow, mode: CallMode, video: boolean, place: Place): Room {
  const { db, events, realtime } = service;
  if (!place.mayStart(mode)) refuse(403, mode === 'stream' ? 'Эфир может начать только администратор' : 'Здесь нельзя начать звонок');
  if (!isOpen(id, mode)) {
    const rings = ringsOf(service);
    const wait = Math.ceil(rings.wait(me.id));
    if (wait) refuse(429, `Слишком много звонков подряд. Позвоните через ${plural(wait, 'секунду', 'секунды', 'секунд')}`);
    rings.take(me.id);
  }
  const room: Room = { id, people: new Map() };
  roomsOf(service).set(id, room);
  db.put('group_calls', { chat_id: id, mode, host: me.id, video, since: Date.now(), most: 0 });
  events.tell('talk begins', { chat_id: id });
  if (isOpen(id, mode)) return room;
  const called = onlookers(service, id).filter((user) => user !== me.id);
  realtime.send(called, 'gcall:ring', (reader) => ({ chat_id: id, mode, title: place.title, from: faceOf(service, me, reader), video }));
  if (mode === 'call') events.tell('calling', { call: `group ${id}`, chat_id: id, from: me, video, lasts: RINGS_FOR.many });
  return room;
}

/** Sends a participant the state of the call and their rights: when they join, and when the rights change. */
export function letIn(service: Service, room: Room, { user: { id }, link, rights, off }: Participant): void {
  if (!link) return;
  const { mode, host, watch = null } = rowOf(service, room);
  const others = [...room.people.values()].filter(({ user }) => user.id !== id);
  service.realtime.pass([link], 'gcall:joined', {
    chat_id: room.id,
    mode,
    host: mode === 'stream' ? host : undefined,
    participants: others.map(({ user, viewer, media }) => ({ user: faceOf(service, user, id), viewer, ...media })),
    ...rights,
    watch,
    off,
    now: Date.now(),
  });
}
