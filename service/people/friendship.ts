import type { Friendship } from '#common/types';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import type { FriendRow } from './tables';

/** The friendship or friend request between two people. */
export const bondOf = ({ db }: Service, one: number, other: number): FriendRow | undefined =>
  db.get('friends', one, other) ?? db.get('friends', other, one);

/** The friendship as `me` sees it. */
export function friendshipOf(service: Service, me: number, other: number): Friendship | null {
  const bond = bondOf(service, me, other);
  if (!bond) return null;
  if (bond.accepted) return 'friends';
  return bond.asked_by === me ? 'outgoing' : 'incoming';
}

/** The ids of somebody's friends, for use in a query. Two halves, since SQLite uses no index for an `OR` of both. */
export const friendsIn = (userId: number): Sql => sql`
  SELECT user_id FROM friends WHERE asked_by = ${userId} AND accepted
  UNION ALL SELECT asked_by FROM friends WHERE user_id = ${userId} AND accepted`;

export const friendsOf = ({ db }: Service, userId: number): number[] => db.values`${friendsIn(userId)}`;
