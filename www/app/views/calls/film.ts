import './film.css';
import { $, $$, type Html, html } from '#kit/html';

/** A video isn't cropped if its shape and that of its tile differ by more than this factor. */
const MUCH = 1.5;
/** The background is a blur, so a few pixels are enough. */
const ACROSS = 32;
const BLURS_EVERY = 500;

/** A person's video in a call. `keepWhole` has to follow it. */
export const film = (): Html => html`
  <div class="call-film" data-keep="film"><canvas width="${ACROSS}" height="${ACROSS}"></canvas><video muted autoplay playsinline disablepictureinpicture></video></div>`;

function fit(place: HTMLElement): void {
  const video = $<HTMLVideoElement>('video', place)!;
  const { videoWidth, videoHeight } = video;
  const { clientWidth, clientHeight } = place;
  if (!videoHeight || !clientHeight) return;
  const ratio = videoWidth / videoHeight / (clientWidth / clientHeight);
  const whole = Math.max(ratio, 1 / ratio) > MUCH;
  place.classList.toggle('whole', whole);
  const pen = whole && !document.hidden && $<HTMLCanvasElement>('canvas', place)!.getContext('2d', { alpha: false });
  if (!pen) return;
  pen.filter = 'blur(1.5px) brightness(.55)';
  // The part of the video that fits the tile's shape.
  const [w, h] = ratio > 1 ? [videoWidth / ratio, videoHeight] : [videoWidth, videoHeight * ratio];
  pen.drawImage(video, (videoWidth - w) / 2, (videoHeight - h) / 2, w, h, -2, -2, ACROSS + 4, ACROSS + 4);
}

/** Shows a video whole, on a blurred background, where filling the tile would crop much of it: a phone's upright video on a desktop. */
export function keepWhole(el: HTMLElement, signal: AbortSignal): void {
  const look = () => $$('.call-film', el).forEach(fit);
  // The video's `resize` event fires when a phone at either end is turned.
  el.addEventListener('resize', look, { capture: true });
  const watcher = new ResizeObserver(look);
  watcher.observe(el);
  const timer = setInterval(look, BLURS_EVERY);
  signal.addEventListener('abort', () => {
    watcher.disconnect();
    clearInterval(timer);
  });
}
