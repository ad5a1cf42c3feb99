/*
 * Fills an empty service with music for its sample people. The tables at the top name tracks by
 * their file names, and `seedMusic` resolves them through the `tracks` map. That map is filled
 * while the files are stored, so the tracks have to be added before copies, likes, listens and
 * playlists refer to them. Times are counted back from `now`.
 */
import type { Seed } from '../base/seed';
import { addTrack } from './library';
import tunes from './seed/tunes.json';
import type { TrackRow } from './tables';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** The tracks that people have added, the newest last. */
const BROUGHT = {
  kostya: 'wood ticket trolley shell',
  lena: 'kettle snow draught',
  sonya: 'cat coffee jazz balcony',
  marina: 'ice lighthouse tram swallow docking orbit',
  anya: 'bus asphalt letter',
  ilya: 'take14 bicycle slowly',
  gleb: 'planes',
};

const COPIED = {
  anya: 'planes orbit kettle jazz slowly tram shell',
  ilya: 'wood planes lighthouse coffee',
  marina: 'slowly bus snow',
  gleb: 'tram wood',
  timur: 'jazz cat',
};

const LIKED = { anya: 'orbit planes shell asphalt', ilya: 'planes lighthouse', marina: 'slowly' };

const PLAYLISTS: [who: string, title: string, tracks: string][] = [
  ['anya', 'Дорога на Ладогу', 'tram planes slowly wood letter'],
  ['anya', 'Под работу', 'asphalt bus jazz kettle'],
  ['ilya', 'Гитара у костра', 'planes slowly bicycle wood lighthouse'],
  ['marina', 'В поезде', 'tram ticket docking orbit ice'],
];

/**
 * One track each, as `profile_tracks` has the user as its key.
 */
const OF_PROFILES = { anya: 'asphalt', ilya: 'slowly', marina: 'tram', gleb: 'planes' };

/** What people have heard this week, the latest last. */
const HEARD = {
  anya: 'ice snow wood coffee planes shell jazz orbit slowly tram',
  ilya: 'cat tram coffee asphalt planes lighthouse bicycle orbit',
  marina: 'planes orbit bus slowly ticket tram',
  gleb: 'orbit wood slowly tram planes',
  lena: 'shell kettle tram snow asphalt',
  sonya: 'balcony jazz asphalt planes tram',
  timur: 'planes trolley jazz cat',
  kostya: 'orbit shell trolley tram',
};

/** The length of an Opus file: the last Ogg page has the number of samples. */
const secondsOf = (file: Buffer): number => Number(file.readBigUInt64LE(file.lastIndexOf('OggS') + 6)) / 48_000;

export function seedMusic(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  const tracks = new Map<string, TrackRow>();
  // The cast hides a missing name: a misspelt one gives undefined and fails where its id is read.
  const found = (names: string) => names.split(' ').map((name) => tracks.get(name) as TrackRow);
  /** Calls `put` for each person and track. The last track of each person was an hour ago. */
  const each = (table: Record<string, string>, put: (user_id: number, track_id: number, at: number) => void) => {
    // Reversed, so that the last name gets index 0 and the latest time. For 'jazz cat', cat is 1
    // hour old and jazz 10. The longest list has ten names and goes back 82 hours.
    for (const [who, names] of Object.entries(table))
      for (const [i, { id }] of found(names).toReversed().entries()) put(seed.user(who).id, id, now - HOUR - i * 9 * HOUR);
  };

  for (const [who, names] of Object.entries(BROUGHT))
    for (const name of names.split(' ')) {
      const { title, artist, cover } = tunes.find(({ file }) => file === name) as (typeof tunes)[number];
      const sound = seed.read(`music/seed/${name}.ogg`);
      const url = seed.store(sound, 'audio/ogg', `${artist ? `${artist} - ` : ''}${title}.ogg`);
      // Tracks without a cover in the list skip the upload.
      const picture = cover && seed.upload(`music/seed/${name}.webp`, 'image/webp');
      const duration = Math.round(secondsOf(sound));
      tracks.set(name, addTrack(service, seed.user(who).id, { url, title, artist, duration, cover: picture, listed: true }));
    }
  each(COPIED, (user_id, track_id, at) => void db.add('own_tracks', { user_id, track_id, at }));
  each(LIKED, (user_id, track_id, at) => void db.add('track_likes', { user_id, track_id, at }));
  each(OF_PROFILES, (user_id, track_id) => void db.add('profile_tracks', { user_id, track_id }));
  // The day is the number of whole days since 1970 in UTC. It is part of the key along with track
  // and person.
  each(HEARD, (user_id, track_id, at) => void db.add('listens', { user_id, track_id, day: Math.floor(at / DAY), at }));
  // Has to follow the listens that it counts. `listens` has no `id` column, so `id` is that of the
  // track being updated.
  db.run`UPDATE tracks SET plays = (SELECT count(*) FROM listens WHERE track_id = id)`;
  for (const [who, title, names] of PLAYLISTS) {
    const { id } = db.add('playlists', { user_id: seed.user(who).id, title });
    // Playlists are read in the order of `at`, so a millisecond between tracks keeps them as
    // written above.
    for (const [i, track] of found(names).entries()) db.add('playlist_tracks', { playlist_id: id, track_id: track.id, at: now + i });
  }
}
