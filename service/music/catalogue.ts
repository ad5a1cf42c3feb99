/*
 * Answers requests for searching the music catalogue, for an artist's page, for the music home
 * page and for the wave. The queries here only choose track ids and their order, and `tracksFor`
 * turns these into what the reader gets. Search, chart and artists are limited to listed tracks,
 * while an artist's page also includes unlisted ones from the reader's own music.
 */
import type { ArtistTracks, MusicArtist, MusicHome } from '#common/types';
import type { Service } from '../base/service';
import { anyWith } from '../base/words';
import type { UserRow } from '../people/tables';
import { artistKey } from './library';
import { tracksFor } from './records';
import { nextOfWave } from './wave';

const MOST = 100;
const DAY = 86_400_000;

/** Searching the catalogue, its artists and its chart. */
export function catalogue(service: Service): void {
  const { db, routes } = service;

  const find = (q: string): number[] => {
    // When `anyWith` finds nothing to search for, an empty query shows the most played tracks, and
    // any other query finds nothing.
    const words = anyWith(q);
    if (!words) return q ? [] : db.values`SELECT id FROM tracks WHERE listed ORDER BY plays DESC, id DESC LIMIT ${MOST}`;
    return db.values`
      SELECT id FROM tracks_words JOIN tracks ON id = tracks_words.rowid
      WHERE tracks_words MATCH ${words} AND listed ORDER BY plays DESC, id DESC LIMIT ${MOST}`;
  };
  routes.on('GET /api/music/all', ({ me, query }) => tracksFor(service, find((query.get('q') ?? '').trim()), me));

  routes.on('GET /api/music/artist', ({ me, query }): ArtistTracks => {
    // The name goes through the same function as when a track is stored, so " Кино " and "кино"
    // lead to the same artist.
    const key = artistKey(query.get('name') ?? '');
    const ids = db.values<number>`
      SELECT id FROM tracks
      WHERE artist_key = ${key} AND (listed OR EXISTS (SELECT 1 FROM own_tracks WHERE user_id = ${me.id} AND track_id = id))
      ORDER BY plays DESC, id DESC`;
    // Somebody who has heard several of these tracks, or one on several days, is one listener.
    const listeners = db.number`SELECT count(DISTINCT user_id) FROM json_each(${ids}) JOIN listens ON track_id = value`;
    return { tracks: tracksFor(service, ids, me), listeners };
  });

  /** The most heard tracks of the last seven days. Each person counts once a day. */
  const chart = (): number[] =>
    db.values`
      SELECT track_id FROM listens JOIN tracks ON id = track_id
      WHERE day > ${Math.floor(Date.now() / DAY) - 7} AND listed
      GROUP BY track_id ORDER BY count(*) DESC, plays DESC, track_id LIMIT 50`;

  // A track has a row for each day it was heard, so they are grouped and the latest one sets its
  // place.
  const recent = (me: UserRow): number[] =>
    db.values`SELECT track_id FROM listens WHERE user_id = ${me.id} GROUP BY track_id ORDER BY max(at) DESC LIMIT 20`;

  // Spellings that share an `artist_key` become one artist, and tracks without an artist are left
  // out.
  const artists = (): MusicArtist[] =>
    db.all`
      SELECT artist AS name, max(cover) AS cover, count(*) AS tracks
      FROM tracks WHERE listed AND artist_key <> '' GROUP BY artist_key ORDER BY sum(plays) DESC, artist_key LIMIT 20`;

  routes.on('GET /api/music/home', ({ me }): MusicHome => {
    const show = (ids: number[]) => tracksFor(service, ids, me);
    return {
      recent: show(recent(me)),
      chart: show(chart()),
      fresh: show(db.values`SELECT id FROM tracks WHERE listed ORDER BY id DESC LIMIT 20`),
      liked: show(db.values`SELECT track_id FROM track_likes WHERE user_id = ${me.id} ORDER BY at DESC, track_id DESC`),
      artists: artists(),
      total: db.number`SELECT count(*) FROM tracks WHERE listed`,
    };
  });

  routes.on('GET /api/music/wave', ({ me, query }) => {
    // Anything that isn't a whole number is dropped: "5,x,7" gives 5 and 7. A missing parameter
    // gives a single 0, since `Number('')` is 0.
    const skip = (query.get('skip') ?? '').split(',').map(Number).filter(Number.isSafeInteger);
    return tracksFor(service, nextOfWave(service, me, skip), me);
  });
}
