import type { MusicTrack } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { sql } from '../base/sql';
import { allows } from '../people/privacy';
import type { UserRow } from '../people/tables';
import type { TrackRow } from './tables';

/** Paid tracks: they are only for their buyers. */
const BOUGHT = sql`EXISTS (SELECT 1 FROM uploads WHERE id = substr(tracks.url, 10) AND sold AND user_id <> tracks.user_id)`;

/**
 * The records of tracks, in the order of the ids, without those that the reader can't have. Their titles are those in the music of
 * `owner`.
 */
export function tracksFor({ db }: Service, ids: readonly number[], me: UserRow, owner = me.id): MusicTrack[] {
  const rows = db.all<Omit<MusicTrack, 'liked' | 'mine'> & { liked: number; mine: number }>`
    SELECT tracks.id, url, duration, cover,
      coalesce(own.title, tracks.title) AS title,
      coalesce(own.artist, tracks.artist) AS artist,
      EXISTS (SELECT 1 FROM track_likes WHERE user_id = ${me.id} AND track_id = tracks.id) AS liked,
      EXISTS (SELECT 1 FROM own_tracks WHERE user_id = ${me.id} AND track_id = tracks.id) AS mine
    FROM json_each(${ids}) AS wanted
    JOIN tracks ON tracks.id = wanted.value
    LEFT JOIN own_tracks AS own ON own.user_id = ${owner} AND own.track_id = tracks.id
    WHERE NOT ${BOUGHT} OR EXISTS (SELECT 1 FROM own_tracks WHERE user_id = ${me.id} AND track_id = tracks.id)
    ORDER BY wanted.key`;
  return rows.map((row) => ({ ...row, liked: !!row.liked, mine: !!row.mine }));
}

/** The person whose music the reader wants to see, if they show it. */
export function ownerOf(service: Service, id: number, me: UserRow): UserRow {
  const owner = service.db.get('users', id) ?? refuse(404, 'Пользователь не найден');
  return allows(service, owner, me.id, 'music') ? owner : refuse(403, 'Пользователь скрыл свою музыку');
}

/** A track that this user can reach: in the catalogue, or in the music of somebody who shows it. */
export function seenTrack(service: Service, id: number, me: UserRow): TrackRow {
  const track = service.db.get('tracks', id) ?? refuse(404, 'Трек не найден');
  if (track.listed || track.user_id === me.id || service.db.get('own_tracks', me.id, id)) return track;
  if (service.db.number`SELECT ${BOUGHT} FROM tracks WHERE id = ${id}`) refuse(404, 'Трек не найден');
  const owners = service.db.all<UserRow>`SELECT users.* FROM own_tracks JOIN users ON users.id = user_id WHERE track_id = ${id}`;
  return owners.some((owner) => allows(service, owner, me.id, 'music')) ? track : refuse(404, 'Трек не найден');
}
