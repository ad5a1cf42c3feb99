import type { Step } from '../base/steps';
import { wordIndex } from '../base/words';

/** An uploaded track, with its names in the catalogue. */
export interface TrackRow {
  id: number;
  url: string;
  title: string;
  artist: string;
  /** The artist in lower case, to find all spellings. */
  artist_key: string;
  /** In seconds, 0 if unknown. */
  duration: number;
  cover?: string;
  /** Who has added it. */
  user_id: number;
  /** Whether it is in the catalogue. Tracks from chats aren't. */
  listed: boolean;
  /** How many people have heard it, each counted once a day. */
  plays: number;
}

/** A track in somebody's own music, with the names that they have changed. */
interface OwnTrackRow {
  user_id: number;
  track_id: number;
  at: number;
  title?: string;
  artist?: string;
}

interface LikeRow {
  user_id: number;
  track_id: number;
  at: number;
}

/** Somebody has heard a track on a day, the last time at `at`. */
interface ListenRow {
  user_id: number;
  track_id: number;
  day: number;
  at: number;
}

export interface PlaylistRow {
  id: number;
  user_id: number;
  title: string;
}

interface PlaylistTrackRow {
  playlist_id: number;
  track_id: number;
  at: number;
}

interface ProfileTrackRow {
  user_id: number;
  track_id: number;
}

declare module '../base/database' {
  interface Tables {
    tracks: TrackRow;
    own_tracks: OwnTrackRow;
    track_likes: LikeRow;
    listens: ListenRow;
    playlists: PlaylistRow;
    playlist_tracks: PlaylistTrackRow;
    profile_tracks: ProfileTrackRow;
  }
}

const pair = (table: string, more = ''): string => `
  CREATE TABLE ${table} (
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    track_id INTEGER NOT NULL REFERENCES tracks ON DELETE CASCADE,
    at INTEGER NOT NULL,${more}
    PRIMARY KEY (user_id, track_id)
  ) WITHOUT ROWID;
  CREATE INDEX ${table}_by_track ON ${table} (track_id);`;

export const steps: Step[] = [
  `CREATE TABLE tracks (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     url TEXT NOT NULL,
     title TEXT NOT NULL,
     artist TEXT NOT NULL,
     artist_key TEXT NOT NULL,
     duration INTEGER NOT NULL,
     cover TEXT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     listed BOOL NOT NULL,
     plays INTEGER NOT NULL DEFAULT 0
   );
   CREATE INDEX tracks_by_plays ON tracks (listed, plays, id);
   CREATE INDEX tracks_by_artist ON tracks (artist_key, listed);
   CREATE INDEX tracks_by_user ON tracks (user_id, url);
   ${wordIndex('tracks', ['title', 'artist'])}
   ${pair('own_tracks', ' title TEXT, artist TEXT,')}
   ${pair('track_likes')}
   CREATE TABLE listens (
     track_id INTEGER NOT NULL REFERENCES tracks ON DELETE CASCADE,
     day INTEGER NOT NULL,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     at INTEGER NOT NULL,
     PRIMARY KEY (track_id, day, user_id)
   ) WITHOUT ROWID;
   CREATE INDEX listens_by_day ON listens (day, track_id);
   CREATE INDEX listens_by_user ON listens (user_id, at);
   CREATE TABLE playlists (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     title TEXT NOT NULL
   );
   CREATE INDEX playlists_by_user ON playlists (user_id);
   CREATE TABLE playlist_tracks (
     playlist_id INTEGER NOT NULL REFERENCES playlists ON DELETE CASCADE,
     track_id INTEGER NOT NULL REFERENCES tracks ON DELETE CASCADE,
     at INTEGER NOT NULL,
     PRIMARY KEY (playlist_id, track_id)
   ) WITHOUT ROWID;
   CREATE INDEX playlist_tracks_by_track ON playlist_tracks (track_id);
   CREATE TABLE profile_tracks (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     track_id INTEGER NOT NULL REFERENCES tracks ON DELETE CASCADE
   );
   CREATE INDEX profile_tracks_by_track ON profile_tracks (track_id);`,
  'CREATE INDEX tracks_by_url ON tracks (url)',
];
