import { LENGTHS } from '#common/limits';
import { isKind } from '#common/messages/content';
import { parseName } from '#common/trackname';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { seenMessage } from '../messages/access';
import { messageFor } from '../messages/records';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import { ownerOf, seenTrack, tracksFor } from './records';
import { isSound } from './sound';
import type { TrackRow } from './tables';

const DAY = 86_400_000;

type NewTrack = Pick<TrackRow, 'url' | 'title' | 'artist' | 'duration' | 'listed'> & { cover?: string };

const nameOf = (title: unknown): string => check.text(title, 'Название', LENGTHS.track, 1);
const artistOf = (artist: unknown): string => check.text(artist, 'Исполнитель', LENGTHS.track);
export const artistKey = (artist: string): string => artist.trim().toLowerCase();

function keep({ db }: Service, user_id: number, track_id: number): void {
  if (!db.get('own_tracks', user_id, track_id)) db.add('own_tracks', { user_id, track_id, at: Date.now() });
}

/** Adds a track to somebody's music. If it is in the catalogue, or was theirs before, the same track is used again. */
export function addTrack(service: Service, user_id: number, track: NewTrack): TrackRow {
  const { db } = service;
  const known = db.one<TrackRow>`SELECT * FROM tracks WHERE url = ${track.url} AND (listed OR user_id = ${user_id}) LIMIT 1`;
  const found = known ?? db.add('tracks', { ...track, artist_key: artistKey(track.artist), user_id, plays: 0 });
  keep(service, user_id, found.id);
  return found;
}

const ownIds = ({ db }: Service, user_id: number): number[] =>
  db.values`SELECT track_id FROM own_tracks WHERE user_id = ${user_id} ORDER BY at DESC, track_id DESC`;

export function library(service: Service): void {
  const { db, events, realtime, routes } = service;
  const ownTrack = (id: number, me: UserRow) => db.get('own_tracks', me.id, id) ?? refuse(404, 'Этого трека нет в вашей музыке');

  routes.on('GET /api/music', ({ me, query }) => {
    const owner = query.has('user_id') ? ownerOf(service, check.number(query.get('user_id'), 0), me) : me;
    return tracksFor(service, ownIds(service, owner.id), me, owner.id);
  });

  routes.keyed('POST /api/music', ({ me, body }) => {
    // Only tracks that their owner has allowed join the catalogue.
    const listed = check.flag(body.listed ?? false, 'Каталог');
    const { url, file } = uploaded(service, body.url, listed ? me.id : undefined);
    if (!isSound(service, file)) refuse(400, `${file.name}: это не звуковой файл`);
    const duration = check.id(body.duration ?? 0, 'Длительность');
    addTrack(service, me.id, { url, title: nameOf(body.title), artist: artistOf(body.artist), duration, listed });
  });

  routes.on('POST /api/music/from-message/:id', ({ me, id }) => {
    const { message } = seenMessage(service, id, me);
    // As the reader gets the message: paid audio has no `url` before it is bought.
    const seen = messageFor(service, message, me.id);
    const { media } = isKind(seen, 'audio') ? seen : refuse(400, 'В этом сообщении нет музыки');
    if (!media?.url || media.virus) refuse(400, 'Этот файл нельзя добавить в музыку');
    const { title, performer } = parseName(media);
    const duration = Math.round(media.duration ?? 0);
    addTrack(service, me.id, { url: media.url, title, artist: performer, duration, listed: false });
  });

  routes.on('POST /api/music/copy/:id', ({ me, id }) => {
    keep(service, me.id, seenTrack(service, id, me).id);
  });

  /** Renames a track: in the catalogue for whoever has added it, for others only in their own music. */
  routes.on('PATCH /api/music/:id', ({ me, id, body }) => {
    const own = ownTrack(id, me);
    const track = db.get('tracks', id) as TrackRow;
    // Fields that aren't sent stay: another device may have changed them.
    const { title, artist } = { ...track, ...own, ...body };
    const names = { title: nameOf(title), artist: artistOf(artist) };
    if (track.user_id === me.id) db.change('tracks', track, { ...names, artist_key: artistKey(names.artist) });
    db.change('own_tracks', own, names);
  });

  /** Takes a track out of a user's music. Others who have copied it keep it. Without whoever has added it, it leaves the catalogue. */
  const drop = (user_id: number, id: number): void => {
    db.delete('own_tracks', user_id, id);
    db.run`DELETE FROM profile_tracks WHERE user_id = ${user_id} AND track_id = ${id}`;
    db.run`DELETE FROM playlist_tracks WHERE track_id = ${id} AND playlist_id IN (SELECT id FROM playlists WHERE user_id = ${user_id})`;
    if (!db.number`SELECT count(*) FROM own_tracks WHERE track_id = ${id}`) db.delete('tracks', id);
    else db.run`UPDATE tracks SET listed = FALSE WHERE id = ${id} AND user_id = ${user_id}`;
  };
  routes.on('DELETE /api/music/:id', ({ me, id }) => drop(me.id, ownTrack(id, me).track_id));
  events.on('purchase undone', ({ user_id, files }) => {
    const ids = db.values<number>`
      SELECT track_id FROM own_tracks JOIN tracks ON id = track_id
      WHERE own_tracks.user_id = ${user_id} AND url IN (SELECT value FROM json_each(${files}))`;
    for (const id of ids) drop(user_id, id);
  });

  // When an account is closed, others keep its tracks with their current names, and the tracks leave the catalogue.
  events.on('leaving', ({ id }) => {
    db.run`
      UPDATE own_tracks SET (title, artist) =
        (SELECT coalesce(own_tracks.title, tracks.title), coalesce(own_tracks.artist, tracks.artist) FROM tracks WHERE id = track_id)
      WHERE track_id IN (SELECT id FROM tracks WHERE user_id = ${id})`;
    db.run`DELETE FROM own_tracks WHERE user_id = ${id}`;
    db.run`
      UPDATE tracks SET listed = FALSE, user_id = (SELECT user_id FROM own_tracks WHERE track_id = id ORDER BY at LIMIT 1)
      WHERE user_id = ${id} AND EXISTS (SELECT 1 FROM own_tracks WHERE track_id = id)`;
  });

  routes.on('POST /api/music/like/:id', ({ me, id, body }) => {
    seenTrack(service, id, me);
    const was = !!db.get('track_likes', me.id, id);
    const liked = check.turned(body.on, was);
    if (was && !liked) db.delete('track_likes', me.id, id);
    if (liked && !was) db.add('track_likes', { user_id: me.id, track_id: id, at: Date.now() });
    realtime.send([me.id], 'track:liked', { id, liked });
    return { liked };
  });

  routes.on('POST /api/music/play/:id', ({ me, id }) => {
    const track = seenTrack(service, id, me);
    const at = Date.now();
    const day = Math.floor(at / DAY);
    // A person counts once a day, so that nobody can lift their own song in the chart.
    if (!db.get('listens', id, day, me.id)) db.change('tracks', track, { plays: track.plays + 1 });
    db.put('listens', { track_id: id, day, user_id: me.id, at });
  });
}
