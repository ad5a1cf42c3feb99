import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { forbidScreenshots } from '#core/screenshots';
import type { Message } from '#core/types';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openPanel } from '#kit/overlays';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import './once.css';

/** What the service answers once, and never again. */
interface OnceMedia {
  url: string;
  kind?: string;
  /** When the window ends in which it may be seen, and how long the whole window is in seconds. */
  expires: number;
  ttl: number;
}

/** Opens a picture or video for its single view. When the layer closes, nothing of it is left here. */
export async function openOnce({ id }: Message): Promise<void> {
  const { url, kind, expires, ttl } = await api.post<OnceMedia>(`/api/messages/${id}/open-once`, {}, { once: true });
  haptic(12);
  const video = kind === 'video';
  const layer = h(html`
    <div class="once">
      <header><span>${icon('eyeOff', 18)}Один просмотр</span><button class="icon-btn" aria-label="Закрыть">${icon('close')}</button></header>
      <span class="spin"></span>
      <footer><div class="progress" style="--p:1"></div>После закрытия ${video ? 'видео' : 'фото'} исчезнет навсегда</footer>
    </div>`);
  const { close, signal } = openPanel(layer, { over: true, leave: 250 });
  layer.ariaLabel = `${video ? 'Видео' : 'Фото'} на один просмотр`;
  forbidScreenshots(signal);
  $('button', layer)!.addEventListener('click', close);
  for (const event of ['contextmenu', 'selectstart', 'dragstart']) layer.addEventListener(event, (one) => one.preventDefault());

  const ends = endOf(expires, ttl * 1000);
  const left = () => {
    const part = (ends - Date.now()) / (ttl * 1000);
    $('.progress', layer)!.style.setProperty('--p', String(Math.max(0, part)));
    if (part <= 0) close();
  };
  const clock = setInterval(left, 250);
  signal.addEventListener('abort', () => clearInterval(clock));

  const fail = (words: string) => {
    if (!signal.aborted) toast(words);
    close();
  };
  try {
    const shown = video ? player(url, signal, close, () => fail('Не удалось открыть видео')) : await photo(url, signal);
    if (!signal.aborted) $('.spin', layer)!.replaceWith(shown);
  } catch {
    fail('Не удалось открыть');
  }
}

/**
 * When the window ends by this device's clock. It has only just begun: a time that is over or beyond it means that the clock is
 * wrong, and what opens once would be lost unseen.
 */
function endOf(expires: number, whole: number): number {
  const left = expires - Date.now();
  return Date.now() + (left > 0 && left < whole ? left : whole);
}

/** Comes past every cache and is shown from memory, so that its address is good for nothing afterwards. */
async function photo(url: string, signal: AbortSignal): Promise<HTMLElement> {
  const answer = await fetch(mediaUrl(url), { cache: 'no-store', signal });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const copy = URL.createObjectURL(await answer.blob());
  if (signal.aborted) URL.revokeObjectURL(copy);
  else signal.addEventListener('abort', () => URL.revokeObjectURL(copy));
  return h(html`<img src="${copy}" alt="Фото на один просмотр" draggable="false">`);
}

function player(url: string, signal: AbortSignal, onEnd: () => void, onFail: () => void): HTMLElement {
  const video = h<HTMLVideoElement>(html`
    <video src="${mediaUrl(url)}" data-once autoplay playsinline controls controlslist="nodownload noremoteplayback" disablepictureinpicture disableremoteplayback></video>`);
  video.addEventListener('ended', onEnd, { signal });
  video.addEventListener('error', onFail, { signal });
  signal.addEventListener('abort', () => {
    video.pause();
    video.removeAttribute('src');
    video.load();
  });
  return video;
}
