import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';

const BATCH = 10;

/**
 * The next tracks of somebody's endless stream: from the catalogue and their own music, preferably by artists whom they like or
 * hear. Recent tracks are left out. When the catalogue is too small, those heard longest ago come again.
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
  // Sorted by when each was last heard.
  const order = [...new Set(heard.toReversed())].toReversed();
  const again = choose(order.slice(0, Math.floor(order.length / 2)), found);
  return [...found, ...again].slice(0, BATCH);
}
