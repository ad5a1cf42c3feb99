import { type Sql, sql } from './sql';

/** Days as Moscow counts them: figures are told by them. */

export const DAY = 86_400_000;
const MOSCOW = 3 * 3_600_000;

/** The day of a time, counted since 1970. */
export const dayOf = (time = Date.now()): number => Math.floor((time + MOSCOW) / DAY);

export const beginOf = (day: number): number => day * DAY - MOSCOW;

/** The same for the times of a column. Numbers reach the database as fractions, and a day must be a whole one. */
export const dayIn = (column: Sql): Sql => sql`CAST((${column} + ${MOSCOW}) / ${DAY} AS INTEGER)`;
