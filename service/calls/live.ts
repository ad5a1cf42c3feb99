/*
 * Passes short-lived messages between the people of a group call, and moves money for tips. Chat
 * and reactions come as frames through `hearRoom`, tips as a request that looks up the room
 * itself. All three end in `tellRoom`, which builds the frame for each reader where faces are
 * shown.
 */
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { faceOf } from '../people/records';
import { book, kopecks } from '../wallet/books';
import { chatOf, passes, placeFor, rightsIn } from './places';
import { hearRoom, roomsOf, rowOf, tellRoom } from './rooms';

/** Chat, reactions and donations during a call. Only the donations are stored. */
export function live(service: Service): void {
  const { events, routes } = service;

  hearRoom(service, 'live:chat', (room, { user, viewer }, body) => {
    const place = placeFor(service, room.id, user);
    // The rights are computed anew from the place here, not taken from the participant. Without
    // `can_write` the text is dropped with no answer.
    if (!rightsIn(place, rowOf(service, room).mode, viewer).can_write) return;
    const text = check.text(body.text, 'Сообщение', LENGTHS.live, 1);
    if (!passes(service, room.id, user, text)) return;
    tellRoom(service, room, 'live:chat', (reader) => ({ chat_id: room.id, user: faceOf(service, user, reader), text }));
  });

  hearRoom(service, 'live:react', (room, { rights }, body) => {
    if (rights.timeout) return;
    const emoji = check.emoji(body.emoji, 'Реакция');
    tellRoom(service, room, 'live:react', () => ({ chat_id: room.id, emoji }));
  });

  routes.keyed('POST /api/live/tip', ({ me, body }) => {
    const room = roomsOf(service).get(chatOf(body));
    const to = room?.people.get(check.id(body.to_user_id, 'Кому'))?.user;
    // This also covers a call that doesn't exist, as `room` is undefined then.
    if (!room?.people.has(me.id)) return refuse(403, 'Сначала войдите в звонок');
    if (!to || to.id === me.id) return refuse(404, 'Этого человека уже нет в звонке');
    const amount = kopecks(body.amount, 'Чаевые');
    const entry = { kind: 'donate' as const, comment: 'Чаевые в звонке' };
    // Both entries carry the same amount with opposite signs, so they add up to zero: 5000 is
    // booked as -5000 and 5000, and the call is shown 5000 / 100 = 50.
    book(service, [
      { ...entry, account: me.id, amount: -amount, other_id: to.id },
      { ...entry, account: to.id, amount, other_id: me.id },
    ]);
    if (rowOf(service, room).mode === 'stream') events.tell('earned', { chat_id: room.id, source: 'tips', amount });
    const [from, receiver] = [me, to];
    tellRoom(service, room, 'live:tip', (reader) => ({
      chat_id: room.id,
      amount: amount / 100,
      from: faceOf(service, from, reader),
      to: faceOf(service, receiver, reader),
    }));
  });
}
