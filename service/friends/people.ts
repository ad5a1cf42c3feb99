/*
 * Answers requests for city names, for a search of people and for suggestions of friends. The
 * search works in two passes: SQL picks rows by their stored values, then mayFind drops those
 * whose matching birthday, city or online state the reader may not see, so that being found
 * doesn't give it away. Whoever is left goes through personFor, which shapes a row into what this
 * reader may know. Suggestions skip the second pass, because they rank by friendships and groups
 * and not by a field asked for. The city list serves both its own request and the city condition
 * of the search.
 */
import type { PersonResult } from '../../www/app/core/types';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { calledSo } from '../contacts/labels';
import { birthdayFor, today } from '../people/birthdays';
import { bare } from '../people/names';
import { allows, isClosed } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';
import { friendshipOf, friendsOf } from './friendship';

/** People are found by what they let others know of themselves, and by nothing else. */

const MOST = 60;
/** How many fitting people are looked at until as many are found as may be shown. */
const LOOKED_AT = 3000;

/**
 * Makes texts comparable: case, outer spaces and the spelling of ё don't count, so " орел" fits
 * "Орёл".
 */
const plain = (text: string): string => text.trim().toLowerCase().replaceAll('ё', 'е');

/** A date so many years ago: whoever was born then has that age today. */
const yearsAgo = (years: number): string => `${Number(today().slice(0, 4)) - years}${today().slice(4)}`;

/**
 * An age limit from the query. Zero stands for no limit, since the conditions of the search test
 * it for truth.
 */
const range = (text: string | null): number => check.number(text, 0, 200);

export function findingPeople(service: Service): void {
  const { db, realtime, routes } = service;

  // A closed user's city reads as null, just like one that was never entered, so the reader can't
  // tell the two apart.
  const cityFor = (user: UserRow, reader: number) => (isClosed(service, user, reader) ? null : (user.city ?? null));

  const personFor = (user: UserRow, reader: number, friends: ReadonlySet<number>): PersonResult => {
    // Hidden friends count as an empty list, so the mutual number becomes 0 instead of hinting at
    // them.
    const known = allows(service, user, reader, 'friends') ? friendsOf(service, user.id) : [];
    // The fields after the two spreads win over equal names in them, so the city in the result is
    // the checked one.
    return {
      ...userFor(service, user, reader),
      ...birthdayFor(service, user, reader),
      friend: friendshipOf(service, reader, user.id),
      city: cityFor(user, reader),
      mutual: known.filter((id) => friends.has(id)).length,
    };
  };

  /** All the cities in which people live. Of each the index is asked for the next one, however many live there. */
  const cities = (): string[] => db.values`
    WITH RECURSIVE found (town) AS (
      SELECT min(city) FROM users
      UNION ALL
      SELECT (SELECT min(city) FROM users WHERE city > town) FROM found WHERE town IS NOT NULL)
    SELECT town FROM found WHERE town IS NOT NULL`;

  // Gives cities as they are stored, not in their plain form, so the search can compare them with
  // the column directly. An empty text fits every city.
  const citiesWith = (text: string): string[] => cities().filter((city) => plain(city).startsWith(plain(text)));

  /** The user's own city comes first. */
  routes.on('GET /api/people/cities', ({ me, query }) => {
    const found = citiesWith(query.get('q') ?? '');
    // The cut to eight comes after the reordering, so the user's own city stays in the list even
    // if it was the twentieth to fit.
    return [...found.filter((city) => city === me.city), ...found.filter((city) => city !== me.city)].slice(0, 8);
  });

  routes.on('GET /api/people/search', ({ me, query }) => {
    const q = bare((query.get('q') ?? '').trim());
    const isCalledSo = calledSo(service, me.id, q);
    // A text from which no condition could be made finds nobody. Without this line it would be
    // ignored, and the other conditions alone would fill the list.
    if (q && !isCalledSo) return [];
    const [city, gender, bday] = ['city', 'gender', 'bday'].map((name) => query.get(name) ?? '');
    const [youngest, oldest] = [range(query.get('age_min')), range(query.get('age_max'))];
    // This first condition is always there, and the reduce below relies on it: without a starting
    // value it throws on an empty array.
    const conditions: Sql[] = [sql`is_bot IS NOT TRUE AND gone IS NOT TRUE AND id <> ${me.id}`];
    if (isCalledSo) conditions.push(isCalledSo);
    if (city) conditions.push(sql`city IN (SELECT value FROM json_each(${citiesWith(city)}))`);
    if (gender) conditions.push(sql`gender = ${gender}`);
    if (youngest) conditions.push(sql`birth_date <= ${yearsAgo(youngest)}`);
    // The bound is one year further back, and exclusive. In 2030, an age_max of 30 gives today's
    // day in 1999: who was born a day later is still 30, who was born on it is 31 and drops out.
    if (oldest) conditions.push(sql`birth_date > ${yearsAgo(oldest + 1)}`);
    // SQL counts characters from 1 and slice from 0, so both sides are the month and day.
    if (bday === 'today') conditions.push(sql`substr(birth_date, 6) = ${today().slice(5)}`);
    if (bday === 'month') conditions.push(sql`substr(birth_date, 6, 2) = ${today().slice(5, 7)}`);
    if (query.get('online')) conditions.push(sql`id IN (SELECT value FROM json_each(${realtime.connected()}))`);

    // Leaves out people who have blocked the reader. Those whom the reader has blocked can still
    // be found here, unlike in the suggestions.
    const fitting = db.all<UserRow>`
      SELECT * FROM users
      WHERE ${conditions.reduce((all, one) => sql`${all} AND ${one}`)}
        AND NOT EXISTS (SELECT 1 FROM blocks WHERE blocked_by = users.id AND user_id = ${me.id})
      LIMIT ${LOOKED_AT}`;
    const mayFind = (user: UserRow) => {
      const { birthday } = birthdayFor(service, user, me.id);
      if ((bday || youngest || oldest) && !birthday) return false;
      // A birthday that starts with a dash comes without its year. It may be found by day or
      // month, but a search by age would reveal the year.
      if ((youngest || oldest) && birthday?.startsWith('-')) return false;
      if (city && !cityFor(user, me.id)) return false;
      return !query.get('online') || allows(service, user, me.id, 'last_seen');
    };
    const found: UserRow[] = [];
    // Once the list is full, the length test comes out false first, so no further privacy checks
    // are made.
    for (const user of fitting) if (found.length < MOST && mayFind(user)) found.push(user);
    const friends = new Set(friendsOf(service, me.id));
    return found.map((user) => personFor(user, me.id, friends));
  });

  /** Friends of friends, those with the most in common first, and then who is in the same groups. */
  routes.on('GET /api/friends/suggestions', ({ me }) => {
    const friends = friendsOf(service, me.id);
    // Friendships are stored in one direction, so both are looked through. UNION ALL keeps
    // repeated people, and the sum needs them: two common friends and one common private group
    // make 3 + 3 + 1 = 7. The reader turns up among the friends of friends too, and is taken out
    // by id.
    const likely = db.all<UserRow>`
      WITH mine AS (SELECT value AS id FROM json_each(${friends})),
      near AS (
        SELECT user_id AS id, 3 AS weight FROM friends JOIN mine ON asked_by = mine.id WHERE accepted
        UNION ALL SELECT asked_by, 3 FROM friends JOIN mine ON user_id = mine.id WHERE accepted
        UNION ALL SELECT theirs.user_id, 1 FROM members AS own
          JOIN chats ON chats.id = own.chat_id AND chats.type = 'group' AND chats.is_public IS NOT TRUE
          JOIN members AS theirs ON theirs.chat_id = own.chat_id
          WHERE own.user_id = ${me.id})
      SELECT users.* FROM near JOIN users ON users.id = near.id
      WHERE users.id <> ${me.id} AND is_bot IS NOT TRUE AND users.id NOT IN (SELECT id FROM mine)
        AND NOT EXISTS (SELECT 1 FROM blocks WHERE (blocked_by = users.id AND user_id = ${me.id}) OR (blocked_by = ${me.id} AND user_id = users.id))
      GROUP BY users.id
      ORDER BY sum(weight) DESC, users.id
      LIMIT 30`;
    const known = new Set(friends);
    return likely.map((user) => personFor(user, me.id, known));
  });
}
