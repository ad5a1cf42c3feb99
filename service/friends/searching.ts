/*
 * Answers the search for people and the completion of city names. SQL first narrows the users by
 * stored values, up to a fixed number of rows, and mayFind then checks each against what the
 * reader may see. The rows that pass go to peopleFor, which builds the answer.
 */
import { PER_PAGE } from '#common/limits';
import { folded } from '#common/messages/plaintext';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { birthdayFor, birthdaysOn, today } from '../people/birthdays';
import { calledSo } from '../people/labels';
import { bare } from '../people/names';
import { allows } from '../people/privacy';
import type { UserRow } from '../people/tables';
import { cityFor, peopleFor } from './person';

/** Searching for people. Only fields that a reader may see count. */

/** The search stops after so many candidates, even if few of them may be shown. */
const LOOKED_AT = 3000;

/** Today's date some years ago: people born then reach that age today. */
const yearsAgo = (years: number): string => `${Number(today().slice(0, 4)) - years}${today().slice(4)}`;

/**
 * Zero, as the lower end of the range, means that no age limit is set.
 */
const range = (text: string | null): number => check.number(text, 0, 200);

export function searching(service: Service): void {
  const { db, realtime, routes } = service;

  /** All cities in which people live. The recursion looks up one city after another in the index, instead of reading all people. */
  const cities = (): string[] => db.values`
    WITH RECURSIVE found (town) AS (
      SELECT min(city) FROM users
      UNION ALL
      SELECT (SELECT min(city) FROM users WHERE city > town) FROM found WHERE town IS NOT NULL)
    SELECT town FROM found WHERE town IS NOT NULL`;

  // Returns the stored spelling, which the city condition of the search compares exactly. With an
  // empty text, every city fits.
  const citiesWith = (text: string): string[] => cities().filter((city) => folded(city).startsWith(folded(text.trim())));

  /** The user's own city comes first. */
  routes.on('GET /api/people/cities', ({ me, query }) => {
    const found = citiesWith(query.get('q') ?? '');
    // Both filters keep the order of the cities, and the cut comes last, so the own city can't
    // fall out of the eight.
    return [...found.filter((city) => city === me.city), ...found.filter((city) => city !== me.city)].slice(0, 8);
  });

  routes.on('GET /api/people/search', ({ me, query }) => {
    const q = bare((query.get('q') ?? '').trim());
    const isCalledSo = calledSo(service, me.id, q);
    const [city, gender, bday] = ['city', 'gender', 'bday'].map((name) => query.get(name) ?? '');
    const [youngest, oldest] = [range(query.get('age_min')), range(query.get('age_max'))];
    // Keeps the list from being empty, which the reduce without a starting value needs.
    const conditions: Sql[] = [sql`is_bot IS NOT TRUE AND gone IS NOT TRUE AND id <> ${me.id}`];
    if (isCalledSo) conditions.push(isCalledSo);
    if (city) conditions.push(sql`city IN (SELECT value FROM json_each(${citiesWith(city)}))`);
    if (gender) conditions.push(sql`gender = ${gender}`);
    if (youngest) conditions.push(sql`birth_date <= ${yearsAgo(youngest)}`);
    // Whoever is 30 was born less than 31 years ago, so age_max 30 looks for dates after today's
    // date 31 years back.
    if (oldest) conditions.push(sql`birth_date > ${yearsAgo(oldest + 1)}`);
    if (bday === 'today') conditions.push(sql`substr(birth_date, 6) IN (SELECT value FROM json_each(${birthdaysOn(today())}))`);
    if (bday === 'month') conditions.push(sql`substr(birth_date, 6, 2) = ${today().slice(5, 7)}`);
    if (query.get('online')) conditions.push(sql`id IN (SELECT value FROM json_each(${realtime.connected()}))`);

    const fitting = db.all<UserRow>`
      SELECT * FROM users
      WHERE ${conditions.reduce((all, one) => sql`${all} AND ${one}`)}
        AND NOT EXISTS (SELECT 1 FROM blocks WHERE blocked_by = users.id AND user_id = ${me.id})
      LIMIT ${LOOKED_AT}`;
    // The conditions above matched stored values, hidden ones included. Here a person drops out if
    // the birthday, city or online state that was asked for isn't open to the reader. A birthday
    // that begins with a dash has no year, and so can't answer a question about age.
    const mayFind = (user: UserRow) => {
      const { birthday } = birthdayFor(service, user, me.id);
      if ((bday || youngest || oldest) && !birthday) return false;
      if ((youngest || oldest) && birthday?.startsWith('-')) return false;
      if (city && !cityFor(service, user, me.id)) return false;
      return !query.get('online') || allows(service, user, me.id, 'last_seen');
    };
    const found: UserRow[] = [];
    // After a full page the length test fails first, and mayFind isn't called again.
    for (const user of fitting) if (found.length < PER_PAGE.people && mayFind(user)) found.push(user);
    return peopleFor(service, found, me.id);
  });
}
