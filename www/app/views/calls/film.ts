import './film.css';
import { $, $$, type Html, html } from '#kit/html';

/** From how many times the other shape on a picture isn't cut to fill its place. */
const MUCH = 1.5;
/** What lies around a whole picture is a blur, for which few pixels do. */
const ACROSS = 32;
const BLURS_EVERY = 500;

/** Somebody's picture in a call. `keepWhole` sees to its shape. */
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
  // The part that would fill the place.
  const [w, h] = ratio > 1 ? [videoWidth / ratio, videoHeight] : [videoWidth, videoHeight * ratio];
  pen.drawImage(video, (videoWidth - w) / 2, (videoHeight - h) / 2, w, h, -2, -2, ACROSS + 4, ACROSS + 4);
}

/** Shows the pictures in a call whole, over their own blurred edge, where filling their place would cut much of them: a phone's upright one on a desktop. */
export function keepWhole(el: HTMLElement, signal: AbortSignal): void {
  const look = () => $$('.call-film', el).forEach(fit);
  // A phone was turned, at either end.
  el.addEventListener('resize', look, { capture: true });
  const watcher = new ResizeObserver(look);
  watcher.observe(el);
  const timer = setInterval(look, BLURS_EVERY);
  signal.addEventListener('abort', () => {
    watcher.disconnect();
    clearInterval(timer);
  });
}
