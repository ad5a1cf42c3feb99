import type { CallRights, MediaState, SwitchedOff } from '#common/records/calls';
import type { ActiveCall, CallParticipant, ServerFrames } from '#common/types';
import { activityOf } from '../activity';
import { ownOf } from '../base/own';
import type { Link } from '../base/realtime';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { post } from '../messages/posting';
import { faceOf, isPersonal } from '../people/records';
import type { UserRow } from '../people/tables';
import { chatOf, onlookers } from './places';
import type { GroupCallRow } from './tables';

/** Somebody in a group call. */
export interface Participant {
  user: UserRow;
  /** The window with the call. Undefined while it is offline. */
  link?: Link;
  viewer: boolean;
  speaking: boolean;
  /** When they joined, or last began or stopped speaking. */
  heard: number;
  /** Other voices get quieter while they speak. */
  prio: boolean;
  media: MediaState;
  /** What they have switched off themselves. Undefined until their client sends it. */
  off?: SwitchedOff;
  /** The rights that their client was last told. */
  rights: CallRights;
}

export interface Room {
  id: number;
  people: Map<number, Participant>;
}

const MOST_SHOWN = 50;

/** The group calls by chat. */
export const roomsOf = ownOf(() => new Map<number, Room>());

/** The key of the timer that keeps a participant's place. */
export const seatKey = ({ id }: Room, userId: number): string => `${id} ${userId}`;

export const rowOf = ({ db }: Service, { id }: Room): GroupCallRow => db.get('group_calls', id) as GroupCallRow;

/** The record of a chat's call for a reader. Null without one. */
export function callIn(service: Service, chatId: number, reader: number): ActiveCall | null {
  const room = roomsOf(service).get(chatId);
  if (!room?.people.size) return null;
  const { mode, host, watch = null } = rowOf(service, room);
  const participants = [...room.people.values()].slice(0, MOST_SHOWN).map(({ user, speaking, prio, media }): CallParticipant => {
    return { ...faceOf(service, user, reader), ...media, speaking, prio, activity: activityOf(service, user.id) };
  });
  return { mode, host: mode === 'stream' ? host : undefined, count: room.people.size, participants, watch };
}

/** Sends the call's record to everybody who can see it. */
export function tellState(service: Service, { id, people }: Room): void {
  const personal = [...people.values()].some(({ user }) => isPersonal(service, user));
  const frame = (reader: number): ServerFrames['gcall:state'] => ({ chat_id: id, state: callIn(service, id, reader) });
  service.realtime.send(onlookers(service, id), 'gcall:state', personal ? frame : frame(0));
}

/** Sends a frame to all participants except one. */
export function tellRoom<T extends keyof ServerFrames>(
  service: Service,
  { people }: Room,
  t: T,
  d: (reader: number) => ServerFrames[T],
  except?: number,
): void {
  for (const [id, { link }] of people) if (link && id !== except) service.realtime.pass([link], t, d(id));
}

export type FromRoom = (room: Room, me: Participant, body: Body) => void;

/** Handles a frame from participants, if it comes from the window that has the call. */
export function hearRoom(service: Service, t: string, run: FromRoom): void {
  service.realtime.hear(t, ({ me, link, body }) => {
    const room = roomsOf(service).get(chatOf(body));
    const participant = room?.people.get(me.id);
    if (room && participant?.link === link) run(room, participant, body);
  });
}

/** Removes a participant. The call ends with the last one, or with the host of a stream. */
export function leaveRoom(service: Service, room: Room, userId: number): void {
  if (!room.people.delete(userId)) return;
  service.timers.cancel('place in call lost', seatKey(room, userId));
  service.events.tell('talk changes', { chat_id: room.id });
  tellRoom(service, room, 'gcall:peer_left', () => ({ chat_id: room.id, user_id: userId }));
  const { mode, host } = rowOf(service, room);
  if (room.people.size && !(mode === 'stream' && host === userId)) return tellState(service, room);
  endRoom(service, room);
}

/** Removes somebody from a call, and tells their window. */
export function putOut(service: Service, chat_id: number, userId: number, reason?: string): void {
  const room = roomsOf(service).get(chat_id);
  const participant = room?.people.get(userId);
  if (!room || !participant) return;
  if (participant.link) service.realtime.pass([participant.link], 'gcall:ended', { chat_id, reason });
  leaveRoom(service, room, userId);
}

export function endRoom(service: Service, room: Room): void {
  const { db } = service;
  const { mode, host, video, since, most } = rowOf(service, room);
  tellRoom(service, room, 'gcall:ended', () => ({ chat_id: room.id }));
  room.people.clear();
  roomsOf(service).delete(room.id);
  service.events.tell('talk changes', { chat_id: room.id });
  db.delete('group_calls', room.id);
  tellState(service, room);
  if (mode !== 'call' || !db.get('chats', room.id)) return;
  service.events.tell('ring over', { call: `group ${room.id}`, chat_id: room.id });
  const media = most > 1 ? { status: 'done', video, duration: Math.round((Date.now() - since) / 1000) } : { status: 'missed', video };
  post(service, { chat_id: room.id, sender_id: host, type: 'call', media });
}
