/** A track in any list of music. */
export interface MusicTrack {
  id: number;
  url: string;
  title: string;
  artist: string;
  /** In seconds, 0 if unknown. */
  duration: number;
  cover?: string | null;
  /** Whether the reader likes it. */
  liked?: boolean;
  /** Whether the reader has it in their own music. Only in lists of others' tracks. */
  mine?: boolean;
}

/** The music in a profile. */
export interface UserMusic {
  /** The track that they have chosen for their profile. */
  profile_track: MusicTrack | null;
  /** What they are listening to. */
  now_playing: { title: string; artist: string } | null;
  /** The number of their tracks. */
  count: number;
}

export interface Playlist {
  id: number;
  title: string;
  count: number;
  /** Only in the answer about a single playlist. */
  tracks?: MusicTrack[];
}

export interface MusicArtist {
  name: string;
  cover?: string | null;
  /** The number of tracks. */
  tracks: number;
}

export interface ArtistTracks {
  tracks: MusicTrack[];
  /** How many people have played them. */
  listeners: number;
}

/** The start page of the music. */
export interface MusicHome {
  recent: MusicTrack[];
  /** The most played of the week. */
  chart: MusicTrack[];
  fresh: MusicTrack[];
  liked: MusicTrack[];
  artists: MusicArtist[];
  /** The number of tracks in the catalogue. */
  total: number;
}
