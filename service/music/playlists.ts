/*
 * Registers the routes for playlists. Reading goes through `ownerOf`, so a playlist is as visible
 * as its owner's music, while changes go through `own`, which refuses everybody but the owner. The
 * tracks are stored as ids with the time of adding, and `tracksFor` turns them into records for
 * the reader.
 */
import { LENGTHS } from '#common/limits';
import type { Playlist } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { ownerOf, seenTrack, tracksFor } from './records';
import type { PlaylistRow } from './tables';

const MOST = 500;

export function playlists(service: Service): void {
  const { db, routes } = service;
  const found = (id: number): PlaylistRow => db.get('playlists', id) ?? refuse(404, 'Плейлист не найден');
  const own = (id: number, me: UserRow): PlaylistRow => {
    const playlist = found(id);
    return playlist.user_id === me.id ? playlist : refuse(403, 'Это чужой плейлист');
  };

  routes.on('GET /api/playlists', ({ me, query }): Playlist[] => {
    const owner = query.has('user_id') ? ownerOf(service, check.number(query.get('user_id'), 0), me) : me;
    // `playlist_tracks` has no `id` column, so `id` inside the count means the playlist of the
    // outer row.
    return db.all`
      SELECT id, title, (SELECT count(*) FROM playlist_tracks WHERE playlist_id = id) AS count
      FROM playlists WHERE user_id = ${owner.id} ORDER BY id DESC`;
  });

  routes.keyed('POST /api/playlists', ({ me, body }): Playlist => {
    const title = check.text(body.title, 'Название', LENGTHS.playlist, 1);
    if (db.number`SELECT count(*) FROM playlists WHERE user_id = ${me.id}` >= MOST) refuse(400, `Плейлистов не больше ${MOST}`);
    const { id } = db.add('playlists', { user_id: me.id, title });
    return { id, title, count: 0 };
  });

  routes.on('GET /api/playlists/:id', ({ me, id }): Playlist => {
    const { title, user_id } = found(id);
    // Called for its refusal alone: 403 if the owner hides their music from this reader.
    ownerOf(service, user_id, me);
    // The time of adding gives the order, and the track id settles ties.
    const ids = db.values<number>`SELECT track_id FROM playlist_tracks WHERE playlist_id = ${id} ORDER BY at, track_id`;
    return { id, title, count: ids.length, tracks: tracksFor(service, ids, me, user_id) };
  });

  routes.on('DELETE /api/playlists/:id', ({ me, id }) => void db.delete('playlists', own(id, me).id));

  routes.on('POST /api/playlists/:id/tracks', ({ me, id, body }) => {
    own(id, me);
    // A track that this person can't reach is refused here, so a playlist can't be used to get at
    // it.
    const track_id = seenTrack(service, check.id(body.track_id, 'Трек'), me).id;
    // Adding again keeps the first time, and so the place in the list.
    if (!db.get('playlist_tracks', id, track_id)) db.add('playlist_tracks', { playlist_id: id, track_id, at: Date.now() });
  });

  routes.on('DELETE /api/playlists/:id/tracks/:track_id', ({ me, id, track_id }) => {
    own(id, me);
    db.delete('playlist_tracks', id, track_id);
  });
}
