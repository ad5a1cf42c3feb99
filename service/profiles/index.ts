/*
 * Builds the profile of a person as one particular reader may see it, and registers the route that
 * returns it. The answer is narrowed by early returns: a blocked reader gets little more than a
 * face, a bot gets no friendship or counts, and a closed profile stops before the counts and the
 * city. The start step also connects the editing of one's own profile.
 */
import type { UserProfile } from '#common/types';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { picture } from '../messages/seed';
import { birthdayFor } from '../people/birthdays';
import { friendshipOf } from '../people/friendship';
import { allows, isBlocked, isClosed } from '../people/privacy';
import { faceOf, userFor } from '../people/records';
import type { UserRow } from '../people/tables';
import { editing } from './editing';
import { mutualFriends, numbersFor } from './numbers';

declare module '../people/tables' {
  interface UserRow {
    /** The picture at the top of the profile. */
    cover?: string | null;
  }
}

/** Covers in the first data. */
const COVERS = { anya: 'night', ilya: 'city', marina: 'dunes', gleb: 'ridge', lena: 'fog', kostya: 'lake' };

const steps: Step[] = ['ALTER TABLE users ADD COLUMN cover TEXT'];

/** A person's profile for one reader. */
function profileFor(service: Service, user: UserRow, reader: number): UserProfile {
  const { id, is_bot, owner_id, cover, city } = user;
  // The first id is the one who blocks. Here the owner has blocked the reader; the next line asks
  // the reverse.
  if (isBlocked(service, id, reader)) return { ...faceOf(service, user, reader), blocked_me: true };
  const record: UserProfile = { ...userFor(service, user, reader), i_blocked: isBlocked(service, reader, id), cover };
  if (is_bot) return { ...record, my_bot: owner_id === reader, bot_owner: owner_id };
  const mutual = mutualFriends(service, user, reader);
  const friend = friendshipOf(service, reader, id);
  // Spread after the record, so that the null replaces the cover already in it.
  if (isClosed(service, user, reader)) return { ...record, cover: null, closed: true, friend, mutual };
  const hides = (rule: 'posts' | 'music' | 'gifts') => !allows(service, user, reader, rule);
  return {
    ...record,
    ...birthdayFor(service, user, reader),
    ...numbersFor(service, user, reader),
    hidden: { posts: hides('posts'), music: hides('music'), gifts: hides('gifts') },
    friend,
    mutual,
    city,
  };
}

/** Profiles of people. */
export default {
  needs: ['messages', 'friends', 'contacts', 'bots', 'music', 'gifts'],
  steps,
  start(service) {
    editing(service);
    service.routes.on('GET /api/users/:id', ({ me, id }) => {
      const user = service.db.get('users', id) ?? refuse(404, 'Пользователь не найден');
      // The row of a deleted account can still exist, so it gets its own message with the same
      // status.
      return user.gone ? refuse(404, 'Этот аккаунт удалён') : profileFor(service, user, me.id);
    });
  },
  seed(seed) {
    for (const [name, cover] of Object.entries(COVERS))
      seed.service.db.change('users', seed.user(name), { cover: picture(seed, cover).url });
  },
} satisfies Area;
