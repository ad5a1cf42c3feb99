/*
 * Counts what a profile shows and finds the friends that two people share. Both functions ask the
 * privacy rules with the same reader before they give anything away, so a hidden count is null
 * while a hidden list of common friends is empty.
 */
import type { User, UserProfile } from '#common/types';
import type { Service } from '../base/service';
import { postedBy } from '../feed/records';
import { countMusic } from '../music/profile';
import { friendsOf } from '../people/friendship';
import { allows } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';

/** The counts in a profile. Those that the reader can't see are null. */
export function numbersFor(service: Service, user: UserRow, reader: number): Pick<UserProfile, 'stats' | 'photos' | 'videos'> {
  const { db } = service;
  const { id } = user;
  const { posts, photos, videos } = postedBy(service, id);
  // Takes a function instead of a number, so that the queries for friends, music and gifts don't
  // run for a reader who may not see the result.
  const shown = (rule: 'friends' | 'posts' | 'music' | 'gifts', count: () => number) =>
    allows(service, user, reader, rule) ? count() : null;
  // Spreading false adds nothing: without access to the posts, photos and videos are absent, while
  // their counts are null. Hidden gifts count for the owner alone.
  return {
    ...(allows(service, user, reader, 'posts') && { photos, videos }),
    stats: {
      posts: shown('posts', () => posts),
      photos: shown('posts', () => photos.length),
      videos: shown('posts', () => videos.length),
      friends: shown('friends', () => friendsOf(service, id).length),
      music: shown('music', () => countMusic(service, id)),
      gifts: shown('gifts', () => db.number`SELECT count(*) FROM gifts WHERE user_id = ${id} AND (${id === reader} OR hidden IS NOT TRUE)`),
    },
  };
}

/** Common friends that the reader may see. */
export function mutualFriends(service: Service, user: UserRow, reader: number): User[] {
  if (user.id === reader || !allows(service, user, reader, 'friends')) return [];
  const known = new Set(friendsOf(service, reader));
  const both = friendsOf(service, user.id).filter((id) => known.has(id));
  return both.map((id) => userFor(service, service.db.get('users', id) as UserRow, reader));
}
