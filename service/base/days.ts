import { type Sql, sql } from './sql';

/** Statistics are counted by days in Moscow. */

export const DAY = 86_400_000;
const MOSCOW = 3 * 3_600_000;

/** The number of a day since 1970. */
export const dayOf = (time = Date.now()): number => Math.floor((time + MOSCOW) / DAY);

export const beginOf = (day: number): number => day * DAY - MOSCOW;

/** `dayOf` for a column in SQL. The driver passes numbers as fractions, so the result is cast to a whole one. */
export const dayIn = (column: Sql): Sql => sql`CAST((${column} + ${MOSCOW}) / ${DAY} AS INTEGER)`;
