/** A track of the library, as every list of music brings it. */
export interface MusicTrack {
  id: number;
  url: string;
  title: string;
  artist: string;
  /** Seconds, 0 when unknown. */
  duration: number;
  cover?: string | null;
  /** Whether it is among those that the reader likes. */
  liked?: boolean;
  /** Whether the reader has it in their own music. Told where others' tracks are offered. */
  mine?: boolean;
}

/** What a profile tells of somebody's music. */
export interface UserMusic {
  /** The one track that they have put into their profile. */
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
  /** Only in the answer about one playlist. */
  tracks?: MusicTrack[];
}

export interface MusicArtist {
  name: string;
  cover?: string | null;
  /** How many they are. */
  tracks: number;
}

export interface ArtistTracks {
  tracks: MusicTrack[];
  /** How many people have heard them. */
  listeners: number;
}

/** What the start of the music screen shows. */
export interface MusicHome {
  recent: MusicTrack[];
  /** Of the week, the best first. */
  chart: MusicTrack[];
  fresh: MusicTrack[];
  liked: MusicTrack[];
  artists: MusicArtist[];
  /** How many tracks the catalogue has. */
  total: number;
}
