import { dur } from '#common/format';
import { mediaUrl } from '#core/address';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import './shots.css';

export interface Shot {
  /** "video" for videos; anything else is a picture. */
  type?: string;
  url?: string;
  /** In seconds. */
  duration?: number;
  spoiler?: boolean;
}

/** Tiles in a row. */
export const ACROSS = 3;

export const inRows = <T>(shots: readonly T[]): T[][] =>
  Array.from({ length: Math.ceil(shots.length / ACROSS) }, (_, row) => shots.slice(row * ACROSS, (row + 1) * ACROSS));

function tile<S extends Shot>(shot: S, at: number, more: (shot: S) => string): Html {
  const { type, url, duration, spoiler } = shot;
  const [address, video] = [mediaUrl(url), type === 'video'];
  return html`
    <button type="button" class="${spoiler && 'veiled'}" data-act="show" data-at="${at}" aria-label="${video ? 'Видео' : 'Фото'}${more(shot)}">
      ${
        video
          ? html`<video src="${address}#t=0.1" preload="metadata" muted playsinline tabindex="-1"></video><span class="m-chip">${icon('play', 12)}${!!duration && dur(duration)}</span>`
          : html`<img src="${address}" alt="" loading="lazy" decoding="async">`
      }
    </button>`;
}

/** A row of pictures and videos. A tap calls the act `show`, with `data-at` as the place in the row. */
export const shotsRow = <S extends Shot>(shots: readonly S[], more: (shot: S) => string = () => ''): Html =>
  html`<div class="shots">${shots.map((shot, at) => tile(shot, at, more))}</div>`;
