/*
 * Lets people pin one track of their own to their profile, and puts together what a visitor sees
 * of somebody's music. The visitor passes `ownerOf` first.
 */
import type { UserMusic } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownerOf, tracksFor } from './records';

/** The number of somebody's tracks. */
export const countMusic = ({ db }: Service, userId: number): number => db.number`SELECT count(*) FROM own_tracks WHERE user_id = ${userId}`;

/** The music in a profile. */
export function profile(service: Service): void {
  const { db, realtime, routes } = service;

  routes.on('POST /api/me/profile-track', ({ me, body }) => {
    const track_id = check.id(body.track_id, 'Трек');
    if (!db.get('own_tracks', me.id, track_id)) refuse(404, 'Этого трека нет в вашей музыке');
    // There is one row for each user, so a new choice replaces the old one.
    db.put('profile_tracks', { user_id: me.id, track_id });
  });

  routes.on('GET /api/users/:id/music', ({ me, id }): UserMusic => {
    const owner = ownerOf(service, id, me);
    const chosen = db.get('profile_tracks', id);
    // The row may outlast the connection, so it counts only while the person is online. A pinned
    // track that the reader can't have becomes null below.
    const playing = realtime.online(id) ? db.get('now_playing', id) : undefined;
    return {
      profile_track: (chosen && tracksFor(service, [chosen.track_id], me, owner.id)[0]) ?? null,
      now_playing: playing ? { title: playing.title, artist: playing.artist } : null,
      count: countMusic(service, id),
    };
  });
}
