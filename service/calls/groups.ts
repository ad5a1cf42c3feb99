import { plural } from '#common/format';
import { LINE_KEPT, RINGS_FOR } from '#common/limits';
import type { CallRights, GroupSignal, MediaState } from '#common/records/calls';
import type { CallMode } from '#common/types';
import * as check from '../base/check';
import type { Link } from '../base/realtime';
import { Refusal, refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Happenings, Service } from '../base/service';
import { everyoneIn } from '../chats/rights';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { MOST, mediaServer } from './mediaserver';
import { chatOf, onlookers, type Place, placeFor, placeNow, rightsIn } from './places';
import { ringsOf } from './rings';
import {
  callIn,
  endRoom,
  type FromRoom,
  hearRoom,
  leaveRoom,
  type Participant,
  type Room,
  roomsOf,
  rowOf,
  tellRoom,
  tellState,
} from './rooms';

declare module '../base/timers' {
  interface Due {
    'place in call lost': { chat_id: number; user_id: number };
    'call empty': { chat_id: number };
  }
}

declare module '../base/service' {
  interface Happenings {
    /** A call of many begins; in a voice channel its id is below 0. */
    'talk begins': { chat_id: number };
    /** A moderator acts on somebody in a voice channel, or moves them to another one. */
    'voice order': { chat_id: number; user_id: number; order: 'mute' | 'deafen' | 'kick' | { to: number } };
  }
}

const MODES = ['call', 'room', 'stream'] as const;

/** Whether a call holds as many as it can, or as its channel lets in; 0 is any number. */
export const isFull = (service: Service, id: number, mode: CallMode, limit = 0): boolean =>
  (roomsOf(service).get(id)?.people.size ?? 0) >= Math.min(limit || Infinity, mediaServer(service) ? Infinity : MOST[mode]);

/** Voice rooms and the channels of servers stand open: people drop in, and nobody is called. */
const isOpen = (placeId: number, mode: unknown): boolean => mode === 'room' || placeId < 0;

/** Whether the others are lowered while somebody talks. */
const leads = ({ may }: Place, placeId: number): boolean => may('priority_speaker') && placeId < 0;

/** What somebody sends, as far as they may. */
function mediaOf(body: Body, { can_speak, can_video, can_stream }: CallRights): MediaState {
  const screen = !!body.screen && !!can_stream;
  return {
    video: !!body.video && (screen || !!can_video),
    screen,
    muted: !!body.muted || !can_speak,
    deaf: !!body.deaf,
    recording: !!body.recording,
  };
}

/** Calls of many in groups, their voice rooms, and streams. */
export function groups(service: Service): void {
  const { db, events, realtime, timers } = service;
  const rooms = roomsOf(service);
  const placeKey = ({ id }: { id: number }, userId: number) => `${id} ${userId}`;
  /** What moderators have ordered, until something is heard from whoever should obey: their line may be lost, or dead. */
  const orders = new Map<string, Happenings['voice order'][]>();

  const begin = (id: number, me: UserRow, mode: CallMode, video: boolean, place: Place): Room => {
    if (!place.mayStart(mode)) refuse(403, mode === 'stream' ? 'Эфир может начать только администратор' : 'Здесь нельзя начать звонок');
    if (!isOpen(id, mode)) {
      const rings = ringsOf(service);
      const wait = Math.ceil(rings.wait(me.id));
      if (wait) refuse(429, `Слишком много звонков подряд. Позвоните через ${plural(wait, 'секунду', 'секунды', 'секунд')}`);
      rings.take(me.id);
    }
    const room: Room = { id, people: new Map() };
    rooms.set(id, room);
    db.put('group_calls', { chat_id: id, mode, host: me.id, video, since: Date.now(), most: 0 });
    events.tell('talk begins', { chat_id: id });
    if (isOpen(id, mode)) return room;
    const called = onlookers(service, id).filter((user) => user !== me.id);
    realtime.send(called, 'gcall:ring', (reader) => ({ chat_id: id, mode, title: place.title, from: faceOf(service, me, reader), video }));
    if (mode === 'call') events.tell('calling', { call: `group ${id}`, chat_id: id, from: me, video, lasts: RINGS_FOR.many });
    return room;
  };

  /** Lets somebody into their place, and tells them again when they may do more or less there. */
  const answer = (room: Room, { user: { id }, link, rights }: Participant) => {
    const { mode, host, watch = null } = rowOf(service, room);
    const others = [...room.people.values()].filter(({ user }) => user.id !== id);
    if (!link) return;
    realtime.pass([link], 'gcall:joined', {
      chat_id: room.id,
      mode,
      host: mode === 'stream' ? host : undefined,
      participants: others.map(({ user, viewer, media }) => ({ user: faceOf(service, user, id), viewer, ...media })),
      ...rights,
      watch,
      now: Date.now(),
    });
  };

  const join = (me: UserRow, link: Link, body: Body) => {
    const id = chatOf(body);
    const missed = orders.get(placeKey({ id }, me.id)) ?? [];
    orders.delete(placeKey({ id }, me.id));
    if (body.back && missed.some(({ order }) => order === 'kick'))
      return realtime.pass([link], 'gcall:ended', { chat_id: id, reason: 'kicked' });
    const place = placeFor(service, id, me);
    const video = !!body.video;
    // Whoever comes to a call that is over, or back to it after a lost line, calls nobody together anew.
    if (body.again && !rooms.has(id) && !isOpen(id, body.mode)) {
      realtime.pass([link], 'gcall:state', { chat_id: id, state: null });
      return realtime.pass([link], 'gcall:ended', { chat_id: id });
    }
    const called = rooms.has(id);
    const room = rooms.get(id) ?? begin(id, me, check.oneOf(body.mode, MODES, 'Вид звонка'), video, place);
    const row = rowOf(service, room);
    const { mode, host } = row;
    const known = room.people.get(me.id);
    if (!known && isFull(service, id, mode, place.most)) refuse(409, 'В звонке уже нет места');
    const elsewhere = !!known?.link && known.link.session.id !== link.session.id;
    // While this device had no line, its owner has gone on with another one.
    if (body.back && elsewhere) return realtime.pass([link], 'gcall:ended', { chat_id: id, reason: 'on device' });
    // Another window of theirs takes the call over. After a lost line it is the same one.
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
      rights,
    };
    const isNew = !known || elsewhere;
    room.people.set(me.id, participant);
    timers.cancel('place in call lost', placeKey(room, me.id));
    if (room.people.size > row.most) db.change('group_calls', row, { most: room.people.size });
    answer(room, participant);
    if (body.back) missed.forEach(give);
    if (isNew) {
      if (called && mode === 'call' && id > 0) events.tell('ring over', { call: `group ${id}`, chat_id: id, user_id: me.id });
      events.tell('talk changes', { chat_id: id });
      const { media } = participant;
      tellRoom(
        service,
        room,
        'gcall:peer_joined',
        (reader) => ({ chat_id: id, user: faceOf(service, me, reader), viewer, ...media }),
        me.id,
      );
      tellState(service, room);
    }
  };

  realtime.hear('gcall:join', ({ me, link, body }) => {
    try {
      join(me, link, body);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      realtime.pass([link], 'gcall:error', { chat_id: body.chat_id as number, error: error.message });
    }
  });

  /** Tells the others what comes from somebody now, or may no longer come. */
  const show = (room: Room, one: Participant, media: MediaState) => {
    // Told after each joining, and mostly as before.
    const same = JSON.stringify(media) === JSON.stringify(one.media);
    one.media = media;
    tellRoom(service, room, 'gcall:media', () => ({ chat_id: room.id, user_id: one.user.id, ...media }), one.user.id);
    if (!same) tellState(service, room);
  };

  const hear = (t: string, run: FromRoom) =>
    hearRoom(service, t, (room, me, body) => {
      orders.delete(placeKey(room, me.user.id));
      run(room, me, body);
    });
  hear('gcall:leave', (room, { user }) => leaveRoom(service, room, user.id));
  hear('gcall:signal', (room, { user }, body) => {
    const link = room.people.get(check.id(body.to, 'Кому'))?.link;
    const data = check.fields(body.data, 'Соединение') as unknown as GroupSignal;
    if (link) realtime.pass([link], 'gcall:signal', { chat_id: room.id, from: user.id, data });
  });
  hear('gcall:media', (room, me, body) => {
    const media = mediaOf(body, me.rights);
    show(room, me, media);
  });
  hear('gcall:speak', (room, me, body) => {
    Object.assign(me, { speaking: !!body.on, heard: Date.now() });
    const frame = { chat_id: room.id, user_id: me.user.id, on: me.speaking };
    // The page of a server shows who talks in its channels.
    if (room.id < 0) realtime.send(onlookers(service, room.id), 'gcall:speak', frame);
    else tellRoom(service, room, 'gcall:speak', () => frame, me.user.id);
  });

  events.on('disconnected', (link) => {
    for (const room of rooms.values()) {
      const participant = room.people.get(link.session.user_id);
      if (participant?.link !== link) continue;
      participant.link = undefined;
      const user_id = participant.user.id;
      // Who was signed out doesn't come back.
      if (!db.get('sessions', link.session.id)) leaveRoom(service, room, user_id);
      else timers.set('place in call lost', Date.now() + LINE_KEPT, { chat_id: room.id, user_id }, placeKey(room, user_id));
    }
  });
  timers.on('place in call lost', ({ chat_id, user_id }) => {
    const room = rooms.get(chat_id);
    if (room && !room.people.get(user_id)?.link) leaveRoom(service, room, user_id);
  });

  const putOut = (chat_id: number, user_id: number, reason?: string) => {
    const room = rooms.get(chat_id);
    const participant = room?.people.get(user_id);
    if (!room || !participant) return;
    if (participant.link) realtime.pass([participant.link], 'gcall:ended', { chat_id, reason });
    leaveRoom(service, room, user_id);
  };
  events.on('left', ({ member }) => putOut(member.chat_id, member.user_id));
  // A right counts at the moment, also for whoever is in the call already.
  events.on('rights changed', ({ chat_id }) => {
    for (const room of [...rooms.values()])
      if (room.id === chat_id || db.get('topics', -room.id)?.chat_id === chat_id) for (const one of room.people.values()) renew(room, one);
  });
  const renew = (room: Room, one: Participant) => {
    const { rights: before, link, user, viewer } = one;
    const place = placeNow(service, room.id, user);
    if (!place) return putOut(room.id, user.id, 'kicked');
    const { mode, host } = rowOf(service, room);
    if (mode === 'stream' && host === user.id && !place.mayStart(mode)) return putOut(room.id, user.id);
    const { can_video, can_stream, ...rest } = rightsIn(place, mode, viewer);
    one.rights = { can_video, can_stream, ...rest };
    if (JSON.stringify(one.rights) !== JSON.stringify(before)) events.tell('talk changes', { chat_id: room.id });
    const media = mediaOf({ ...one.media }, one.rights);
    if (JSON.stringify(media) !== JSON.stringify(one.media)) show(room, one, media);
    const prio = leads(place, room.id);
    if (prio !== one.prio) {
      one.prio = prio;
      tellState(service, room);
    }
    // Whoever has lost their line is told when they are back.
    if (!link) return;
    if (Object.entries(rest).some(([right, has]) => before[right as keyof CallRights] !== has)) return answer(room, one);
    if (before.can_video && !can_video) realtime.pass([link], 'gcall:novideo', { chat_id: room.id });
    if (before.can_stream && !can_stream) realtime.pass([link], 'gcall:noscreen', { chat_id: room.id });
  };
  events.on('chat gone', ({ id }) => {
    const room = rooms.get(id);
    if (room) endRoom(service, room);
  });
  events.on('topic gone', ({ topic }) => {
    const room = rooms.get(-topic.id);
    if (room) endRoom(service, room);
  });
  const give = ({ chat_id, user_id, order }: Happenings['voice order']) => {
    if (order === 'kick') return putOut(chat_id, user_id, 'kicked');
    const link = rooms.get(chat_id)?.people.get(user_id)?.link;
    if (!link) return;
    if (typeof order === 'string') return realtime.pass([link], order === 'mute' ? 'gcall:forcemute' : 'gcall:forcedeaf', { chat_id });
    const server_id = db.get('topics', order.to)?.chat_id;
    if (server_id) realtime.pass([link], 'gcall:move', { chat_id, server_id, to: order.to });
  };
  events.on('voice order', (order) => {
    const { chat_id: id, user_id } = order;
    if (!rooms.get(id)?.people.has(user_id)) return;
    const key = placeKey({ id }, user_id);
    orders.set(key, [...(orders.get(key) ?? []), order]);
    give(order);
  });

  events.on('chat record', ({ record, chat, reader }) => {
    if (chat.pair) return;
    record.active_call = callIn(service, chat.id, reader);
    record.voice_sounds ??= true;
    // Who may begin one is among what every member may do.
    if (chat.type === 'group') record.perms ??= everyoneIn(chat);
  });

  // After a restart those who were in a call come back to it by themselves.
  for (const { chat_id } of db.all<{ chat_id: number }>`SELECT chat_id FROM group_calls`) {
    rooms.set(chat_id, { id: chat_id, people: new Map() });
    timers.set('call empty', Date.now() + LINE_KEPT, { chat_id }, chat_id);
  }
  timers.on('call empty', ({ chat_id }) => {
    const room = rooms.get(chat_id);
    if (!room) return;
    const { mode, host } = rowOf(service, room);
    if (!room.people.size || (mode === 'stream' && !room.people.has(host))) endRoom(service, room);
  });
}
