import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';

const BATCH = 10;

/**
 * What plays next in somebody's endless stream: anything of the catalogue or their own, more often by artists whom they
 * have, like or hear. What they have just had is left out. A small catalogue begins again with what is longest ago.
 */
export function nextOfWave({ db }: Service, me: UserRow, heard: readonly number[]): number[] {
  const choose = (from: readonly number[] | null, not: readonly number[]): number[] =>
    db.values`
      WITH own AS (SELECT track_id FROM own_tracks WHERE user_id = ${me.id}),
        taste AS (
          SELECT artist_key FROM tracks
          WHERE id IN (
            SELECT track_id FROM own
            UNION SELECT track_id FROM track_likes WHERE user_id = ${me.id}
            UNION SELECT track_id FROM listens WHERE user_id = ${me.id}))
      SELECT id FROM tracks
      WHERE (listed OR id IN own) AND id NOT IN (SELECT value FROM json_each(${not}))
        AND (${from === null} OR id IN (SELECT value FROM json_each(${from ?? []})))
      ORDER BY abs(random() % 1000) * CASE WHEN artist_key IN taste THEN 1 ELSE 3 END
      LIMIT ${BATCH}`;

  const found = choose(null, heard);
  if (found.length === BATCH) return found;
  // In the order in which each was last heard.
  const order = [...new Set(heard.toReversed())].toReversed();
  const again = choose(order.slice(0, Math.floor(order.length / 2)), found);
  return [...found, ...again].slice(0, BATCH);
}
