import { ownOf } from '../../base/own';
import type { Happenings, Service } from '../../base/service';
import { putOut, roomsOf } from '../rooms';

declare module '../../base/service' {
  interface Happenings {
    /** A moderator mutes, moves or removes somebody in a voice channel. */
    'voice order': { chat_id: number; user_id: number; order: 'mute' | 'deafen' | 'kick' | { to: number } };
  }
}

type Order = Happenings['voice order'];

/** Orders by place and person. They are kept until the person's next frame, since the connection may be dead. */
const unheard = ownOf(() => new Map<string, Order[]>());

/** Returns the orders that somebody may have missed, and forgets them. */
export function missedOrders(service: Service, placeId: number, userId: number): Order[] {
  const key = `${placeId} ${userId}`;
  const missed = unheard(service).get(key) ?? [];
  unheard(service).delete(key);
  return missed;
}

export function give(service: Service, { chat_id, user_id, order }: Order): void {
  const { db, realtime } = service;
  if (order === 'kick') return putOut(service, chat_id, user_id, 'kicked');
  const link = roomsOf(service).get(chat_id)?.people.get(user_id)?.link;
  if (!link) return;
  if (typeof order === 'string') return realtime.pass([link], order === 'mute' ? 'gcall:forcemute' : 'gcall:forcedeaf', { chat_id });
  const server_id = db.get('topics', order.to)?.chat_id;
  if (server_id) realtime.pass([link], 'gcall:move', { chat_id, server_id, to: order.to });
}

/** Passes orders of moderators on to participants of a voice channel. */
export function orders(service: Service): void {
  service.events.on('voice order', (order) => {
    const { chat_id, user_id } = order;
    if (!roomsOf(service).get(chat_id)?.people.has(user_id)) return;
    unheard(service).set(`${chat_id} ${user_id}`, [...missedOrders(service, chat_id, user_id), order]);
    give(service, order);
  });
}
