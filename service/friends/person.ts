/*
 * Turns user rows into the entries of a list, with what one reader may see of each person. The
 * reader's friends are loaded once and compared with those of each listed user.
 */
import type { PersonResult } from '#common/types';
import type { Service } from '../base/service';
import { birthdayFor } from '../people/birthdays';
import { friendshipOf, friendsOf } from '../people/friendship';
import { allows, isClosed } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';

/**
 * Null stands both for a closed user and for a city that isn't filled in.
 */
export const cityFor = (service: Service, user: UserRow, reader: number): string | null =>
  isClosed(service, user, reader) ? null : (user.city ?? null);

/** People in lists of strangers, with the number of common friends. */
export function peopleFor(service: Service, users: readonly UserRow[], reader: number): PersonResult[] {
  const friends = new Set(friendsOf(service, reader));
  return users.map((user) => {
    // Hidden friends give a mutual number of 0.
    const known = allows(service, user, reader, 'friends') ? friendsOf(service, user.id) : [];
    return {
      ...userFor(service, user, reader),
      ...birthdayFor(service, user, reader),
      friend: friendshipOf(service, reader, user.id),
      city: cityFor(service, user, reader),
      mutual: known.filter((id) => friends.has(id)).length,
    };
  });
}
