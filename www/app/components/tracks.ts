import { dur } from '#common/format';
import type { MusicTrack } from '#common/types';
import { withFrame } from '#core/async';
import { bus } from '#core/bus';
import { cover } from '#kit/art';
import { $$, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { LongList, type LongListOptions } from '#kit/longlist';
import { type Named, namedFor } from '#kit/rows';
import { player } from '#media/player/player';
import { isSecondTap, type PlayerTrack } from '#media/player/track';
import './tracks.css';

/** Three little bars that dance while a track plays. */
export const equaliser = html`<span class="audio-eq" aria-hidden="true"><i></i><i></i><i></i></span>`;

declare module '#core/events' {
  interface Events {
    /** The user likes a track now, or no longer does. */
    'track:liked': undefined;
  }
}

/** Lists that came before still tell how it was. */
const likes = new Map<number, boolean>();

/** Takes over what the service says of a track, after a tap here or on another device of the user. */
export function keepLiked(id: number, liked: boolean): void {
  likes.set(id, liked);
  for (const track of player.queue.list) if (track.trackId === id) track.liked = liked;
  bus.emit('track:liked');
}
bus.on('ws:track:liked', ({ id, liked }) => keepLiked(id, liked));

/** Shows on a button whether a tap on it pauses or plays. */
export function drawPlay(button: HTMLElement, playing: boolean, size: number): void {
  const label = playing ? 'Пауза' : 'Воспроизвести';
  if (button.ariaLabel === label) return;
  button.ariaLabel = label;
  fill(button, icon(playing ? 'pause' : 'play', size));
}

/** What the player needs to know of a track of the library. */
export const toTrack = ({ id, url, title, artist, duration, cover, liked }: MusicTrack): PlayerTrack => ({
  trackId: id,
  url,
  title,
  performer: artist,
  duration,
  cover,
  liked: likes.get(id) ?? !!liked,
});

export const playTracks = (tracks: readonly MusicTrack[], index = 0): void => {
  if (tracks.length) player.play(tracks.map(toTrack), index);
};

interface RowOptions {
  /** The buttons beside a track, named by `data-act`. */
  end?(track: MusicTrack, named: Named): Html;
  /** What these do. With `open`, a tap elsewhere does something else than playing. */
  acts?: Record<string, (track: MusicTrack, element: HTMLElement) => unknown>;
  /** A chart: the rows carry their places. */
  places?: boolean;
  /** A tap on the track that is playing pauses it. Without this, it begins anew. */
  pauses?: boolean;
  signal: AbortSignal;
}

/** Marks the row of the track that plays. The row stays as it is, with the focus that may be in it. */
function mark(row: HTMLElement): void {
  const on = row.dataset.id === String(player.current?.trackId);
  row.classList.toggle('on', on);
  row.classList.toggle('paused', on && !player.playing);
  row.firstElementChild!.ariaCurrent = on ? 'true' : null;
}

/**
 * How tracks stand in a `LongList` or `remoteList` somewhere in `root`. A tap plays `all` of them from there on, also those
 * that aren't shown, and the row of what plays is marked.
 */
export function trackRows(
  root: HTMLElement,
  all: () => readonly MusicTrack[],
  { end, acts, places, pauses, signal }: RowOptions,
): Pick<LongListOptions<MusicTrack>, 'row' | 'acts' | 'signal'> {
  const markAll = () => $$('.track', root).forEach(mark);
  // Rows come and go as the list is scrolled.
  const soon = withFrame(markAll);
  bus.on('player:change', markAll, { signal });
  return {
    row(track) {
      soon();
      const place = places && all().indexOf(track) + 1;
      return html`
        <div class="item track" data-id="${track.id}">
          <button type="button" class="item-main">
            ${place && html`<span class="no${place <= 3 && ' top'}">${place}</span>`}${cover(track, { letter: true, over: equaliser })}
            <span class="grow"><span class="name">${track.title}</span><small>${track.artist || 'Неизвестный исполнитель'}</small></span>
            <span class="value">${dur(track.duration)}</span>
          </button>${end?.(track, namedFor(track.title))}
        </div>`;
    },
    acts: {
      open(track) {
        if (isSecondTap(toTrack(track))) return;
        if (pauses && player.current?.trackId === track.id) player.toggle();
        else playTracks(all(), all().indexOf(track));
      },
      ...acts,
    },
    signal,
  };
}

/** A list of these tracks, which lies alone in its element. */
export function trackList(
  root: HTMLElement,
  options: RowOptions,
): { show(tracks: readonly MusicTrack[], all?: readonly MusicTrack[]): void } {
  let all: readonly MusicTrack[] = [];
  const rows = new LongList<MusicTrack>(root, { key: ({ id }) => id, ...trackRows(root, () => all, options) });
  return {
    show(tracks, whole = tracks) {
      all = whole;
      rows.show(tracks);
    },
  };
}
