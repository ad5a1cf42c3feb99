import type { Friendship, ServerFrames } from '#common/types';
import { Attempts } from '../base/attempts';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { bondOf } from '../people/friendship';
import { isBlocked } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';

/** Sends both sides what has changed about their friendship. */
function tellFriendship(service: Service, me: UserRow, other: UserRow, type: ServerFrames['friend']['type']): void {
  service.realtime.send([other.id], 'friend', { type, user: userFor(service, me, other.id) });
  // To the device that asked as well: it may have the lists open in another tab.
  service.realtime.send([me.id], 'friend', { type: 'changed', user: userFor(service, other, me.id) });
}

/** A declined request can be repeated, but ever more slowly. */
const attempts: Attempts = new Attempts();

/** Sends a friend request, or accepts one that exists. Returns the result. */
export function askForFriendship(service: Service, me: UserRow, id: number): { friend: Friendship } {
  const { db } = service;
  const other = db.get('users', id) ?? refuse(404, 'Пользователь не найден');
  if (other.gone) refuse(404, 'Этот аккаунт удалён');
  if (other.id === me.id) refuse(400, 'Себя в друзья не добавить');
  if (other.is_bot) refuse(400, 'Бота нельзя добавить в друзья');
  if (isBlocked(service, me.id, id)) refuse(403, 'Вы заблокировали этого пользователя');
  if (isBlocked(service, id, me.id)) refuse(403, 'Этому пользователю нельзя отправить заявку');
  const bond = bondOf(service, me.id, id);
  if (!bond) {
    const key = `${me.id} ${id}`;
    attempts.check(key);
    attempts.count(key);
    db.add('friends', { asked_by: me.id, user_id: id });
    tellFriendship(service, me, other, 'request');
  } else if (bond.user_id === me.id && !bond.accepted) {
    db.change('friends', bond, { accepted: true });
    tellFriendship(service, me, other, 'accepted');
    return { friend: 'friends' };
  }
  return { friend: bond?.accepted ? 'friends' : 'outgoing' };
}

/** Ends a friendship, or takes back or declines a request. The other person gets no notice, but their lists change. */
export function endFriendship(service: Service, me: UserRow, other: UserRow): void {
  const bond = bondOf(service, me.id, other.id);
  if (!bond) return;
  service.db.delete('friends', bond.asked_by, bond.user_id);
  tellFriendship(service, me, other, 'changed');
}
