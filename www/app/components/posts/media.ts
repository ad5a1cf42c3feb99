/*
 * Draws the media of a post: pictures and videos as up to four tiles, tracks and files as rows.
 * The buttons carry a position in `data-i` that counts within their own kind and not in `media`,
 * so a handler has to filter with the same `isPicture`, `isAudio` or `isFile` to find the item.
 * The module also remembers which track plays and emits `posts:sound` when that changes, upon
 * which the lists draw their posts again.
 */
import { dur, fsize } from '#common/format';
import type { PostAudio, PostFile, PostMedia, PostPicture } from '#common/types';
import { mediaUrl } from '#core/address';
import { bus } from '#core/bus';
import { saverActive } from '#core/settings';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';

export const isPicture = (media: PostMedia): media is PostPicture => media.type === 'image' || media.type === 'video';

export const isAudio = (media: PostMedia): media is PostAudio => media.type === 'audio';

export const isFile = (media: PostMedia): media is PostFile => media.type === 'file';

/** How many pictures a post shows. The others are counted on the last one. */
const TILES = 4;

/** The aspect ratio of a single picture, within limits. */
const shape = ({ w, h }: PostPicture): number => (w && h ? Math.min(1.9, Math.max(0.6, w / h)) : 1.33);

function preview({ type, url, duration }: PostPicture): Html {
  // To save data, it is loaded only when it is opened.
  if (saverActive()) return icon(type, 30);
  if (type === 'image') return html`<img src="${mediaUrl(url)}" alt="" loading="lazy" decoding="async">`;
  // The fragment `#t=0.1` asks for a frame shortly after the start, so that a still can show
  // although just the metadata is preloaded. A missing or zero duration gets no chip.
  return html`<video src="${mediaUrl(url)}#t=0.1" preload="metadata" muted playsinline></video><span class="m-play">${icon('play', 28)}</span>${!!duration && html`<span class="m-chip">${dur(duration)}</span>`}`;
}

/** The label of a tile for screen readers. */
const nameOf = ({ type, duration }: PostPicture, hidden: number): string =>
  [type === 'video' ? 'Открыть видео' : 'Открыть фото', type === 'video' && duration && dur(duration), hidden > 0 && `+${hidden}`]
    .filter(Boolean)
    .join(', ');

/**
 * An `aria-label` replaces the content of a button for screen readers, so the number of hidden
 * pictures has to be in the label as well.
 */
const tile = (picture: PostPicture, at: number, hidden: number): Html =>
  html`<button class="media-box${saverActive() && ' held'}" data-act="picture" data-i="${at}" aria-label="${nameOf(picture, hidden)}">${preview(picture)}${hidden > 0 && html`<b>+${hidden}</b>`}</button>`;

export function pictures(media: readonly PostMedia[]): Html | false {
  const all = media.filter(isPicture);
  const shown = all.slice(0, TILES);
  // With six pictures, the tile at index 3 gets 6 − 4 = 2 and shows "+2"; with exactly four it
  // gets 0 and shows no number. The first picture sets the ratio: 4 × 3 gives "1.333", while 3000
  // × 1000 is held at "1.900". Without pictures the result is `false`, before `all[0]` is read.
  return (
    shown.length > 0 &&
    html`<div class="post-media" data-n="${shown.length}" style="--r:${shape(all[0]).toFixed(3)}">${shown.map((one, at) =>
      tile(one, at, at === TILES - 1 ? all.length - TILES : 0),
    )}</div>`
  );
}

/** The file extension for a tile: "PDF". */
export const ending = (name = ''): string => name.split('.').at(-1)!.slice(0, 4).toUpperCase() || 'FILE';

/** The address of the track that plays. */
let sounding = '';
bus.on('player:change', async () => {
  const { player } = await import('#media/player/player');
  const now = player.playing ? (player.current?.url ?? '') : '';
  // A paused track counts as none. Player events that leave the address as it was stop here, or
  // each of them would redraw the lists.
  if (now === sounding) return;
  sounding = now;
  bus.emit('posts:sound');
});

declare module '#core/events' {
  interface Events {
    /** Another track plays, or none. */
    'posts:sound': undefined;
  }
}

/**
 * Tracks are told apart by address, so one that is in several posts shows as playing in all of
 * them.
 */
const track = (audio: PostAudio, at: number): Html => {
  const playing = audio.url === sounding;
  return html`
    <button class="item" data-act="track" data-i="${at}" aria-pressed="${playing}">
      <span class="icon-btn fill${playing && ' playing'}">${icon(playing ? 'pause' : 'play')}</span>
      <span class="grow"><b class="name">${audio.title || audio.name || 'Аудио'}</b><small class="name">${audio.artist || 'Неизвестный исполнитель'}</small></span>
      <span class="value">${dur(audio.duration)}</span>
    </button>`;
};

/**
 * "a.pdf" gets the tile "PDF". A name without a dot gives its own first letters, "readme" becoming
 * "READ", and a missing name gives "FILE".
 */
const file = ({ name, size = 0 }: PostFile, at: number): Html => html`
  <button class="item" data-act="file" data-i="${at}">
    <span class="tile ext blue">${ending(name)}</span>
    <span class="grow"><b class="name">${name || 'Файл'}</b><small>${fsize(size)}</small></span>
    ${icon('download', 22)}
  </button>`;

/**
 * Tracks come before files, whatever their order in `media`, and the positions of both start at 0.
 */
export const attachments = (media: readonly PostMedia[]): Html =>
  html`${media.filter(isAudio).map(track)}${media.filter(isFile).map(file)}`;
