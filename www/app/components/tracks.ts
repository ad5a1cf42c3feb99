import { withFrame } from '#core/async';
import { bus } from '#core/bus';
import { dur } from '#core/format';
import type { MusicTrack } from '#core/types';
import { cover } from '#kit/art';
import { type Html, html } from '#kit/html';
import { LongList } from '#kit/longlist';
import { player } from '#media/player/player';
import type { PlayerTrack } from '#media/player/track';
import './tracks.css';

/** Three little bars that dance while a track plays. */
export const equaliser = html`<span class="audio-eq" aria-hidden="true"><i></i><i></i><i></i></span>`;

/** What the player needs to know of a track of the library. */
export const toTrack = ({ id, url, title, artist, duration, cover, liked }: MusicTrack): PlayerTrack => ({
  trackId: id,
  url,
  title,
  performer: artist,
  duration,
  cover,
  liked: !!liked,
});

export const playTracks = (tracks: readonly MusicTrack[], index = 0): void => {
  if (tracks.length) player.play(tracks.map(toTrack), index);
};

interface RowOptions {
  /** Its place in a chart. */
  place?: number | false;
  /** The buttons beside it. */
  end?: Html;
}

const trackRow = (track: MusicTrack, { place, end }: RowOptions): Html => html`
  <div class="item track" data-id="${track.id}">
    <button type="button" class="item-main">
      ${place && html`<span class="no${place <= 3 && ' top'}">${place}</span>`}${cover(track, { letter: true, over: equaliser })}
      <span class="grow"><span class="name">${track.title}</span><small>${track.artist || 'Неизвестный исполнитель'}</small></span>
      <span class="value">${dur(track.duration)}</span>
    </button>${end}
  </div>`;

/** Marks the row of the track that plays. The row stays as it is, with the focus that may be in it. */
function mark(row: HTMLElement): void {
  const on = row.dataset.id === String(player.current?.trackId);
  row.classList.toggle('on', on);
  row.classList.toggle('paused', on && !player.playing);
  row.firstElementChild!.ariaCurrent = on ? 'true' : null;
}

interface ListOptions {
  /** The buttons beside a track, named by `data-act`. */
  end?(track: MusicTrack): Html;
  /** What these do. With `open`, a tap elsewhere does something else than playing. */
  acts?: Record<string, (track: MusicTrack, element: HTMLElement) => unknown>;
  /** A chart: the rows carry their places. */
  places?: boolean;
  /** A tap on the track that is playing pauses it. Without this, it begins anew. */
  pauses?: boolean;
  signal: AbortSignal;
}

export interface TrackList {
  /** Shows these tracks. A tap plays from there on through `all` of them, when only a part is shown. */
  show(tracks: readonly MusicTrack[], all?: readonly MusicTrack[]): void;
  /** Draws the rows of these tracks again. */
  refresh(...ids: number[]): void;
}

/** Tracks of any number, one below the other. A tap plays them from there on, and the row of what plays is marked. */
export function trackList(root: HTMLElement, { end, acts, places, pauses, signal }: ListOptions): TrackList {
  let all: readonly MusicTrack[] = [];
  const rows: LongList<MusicTrack> = new LongList(root, {
    key: ({ id }) => id,
    row(track) {
      // Rows come and go as the list is scrolled.
      soon();
      return trackRow(track, { place: places && rows.items.indexOf(track) + 1, end: end?.(track) });
    },
    acts: {
      open(track) {
        if (pauses && player.current?.trackId === track.id) player.toggle();
        else playTracks(all, all.indexOf(track));
      },
      ...acts,
    },
    signal,
  });
  const markAll = () => rows.rows.forEach(mark);
  const soon = withFrame(markAll);
  bus.on('player:change', markAll, { signal });
  return {
    show(tracks, whole = tracks) {
      all = whole;
      rows.show(tracks);
    },
    refresh: (...ids) => rows.refresh(...ids),
  };
}
