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

/** Three small bars that move while a track plays. */
export const equaliser = html`<span class="audio-eq" aria-hidden="true"><i></i><i></i><i></i></span>`;

declare module '#core/events' {
  interface Events {
    /** The user has liked a track, or taken that back. */
    'track:liked': undefined;
  }
}

/** The latest likes. Lists that were loaded earlier may have old ones. */
const likes = new Map<number, boolean>();

/** Takes over a like from the service, after a tap here or on another device. */
export function keepLiked(id: number, liked: boolean): void {
  likes.set(id, liked);
  for (const track of player.queue.list) if (track.trackId === id) track.liked = liked;
  bus.emit('track:liked');
}
bus.on('ws:track:liked', ({ id, liked }) => keepLiked(id, liked));

/** Shows on a button whether a tap pauses or plays. */
export function drawPlay(button: HTMLElement, playing: boolean, size: number): void {
  const label = playing ? 'Пауза' : 'Воспроизвести';
  if (button.ariaLabel === label) return;
  button.ariaLabel = label;
  fill(button, icon(playing ? 'pause' : 'play', size));
}

/** A track of the library for the player. */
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
  /** Buttons at the end of a row, each with `data-act`. */
  end?(track: MusicTrack, named: Named): Html;
  /** The acts of these buttons. `open` replaces playing as the act of the row itself. */
  acts?: Record<string, (track: MusicTrack, element: HTMLElement) => unknown>;
  /** Shows the places of a chart. */
  places?: boolean;
  /** A tap on the playing track pauses it. By default, it starts again. */
  pauses?: boolean;
  signal: AbortSignal;
}

/** Marks the row of the playing track in place, so that the focus stays. */
function mark(row: HTMLElement): void {
  const on = row.dataset.id === String(player.current?.trackId);
  row.classList.toggle('on', on);
  row.classList.toggle('paused', on && !player.playing);
  row.firstElementChild!.ariaCurrent = on ? 'true' : null;
}

/** The rows of tracks for a `LongList` or `remoteList` in `root`. A tap plays `all` tracks from there on, also those that aren't shown. */
export function trackRows(
  root: HTMLElement,
  all: () => readonly MusicTrack[],
  { end, acts, places, pauses, signal }: RowOptions,
): Pick<LongListOptions<MusicTrack>, 'row' | 'acts' | 'signal'> {
  const markAll = () => $$('.track', root).forEach(mark);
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
