import type { Message } from '#common/types';
import { mediaUrl } from '#core/address';
import { ApiError, api, isUnanswered } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { forbidScreenshots } from '#core/device/screenshots';
import { findMessage } from '#core/messages/loaded';
import { resender } from '#core/net/resend';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openPanel } from '#kit/panel';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { isUnseen, type OnceMedia, unheard, unseen } from './unseen';
import './once.css';

/** Redraws the message, whose card shows whether it can still be opened. */
function drawCard({ id, chat_id }: Message): void {
  const message = findMessage(chat_id, id as number);
  if (message) bus.emit('msg:edit', message);
}

const resend = resender();

/**
 * Requests the file. The service counts that as the one view, and repeats its answer only for the same `key`, if the
 * first one was lost.
 */
async function claim(message: Message): Promise<OnceMedia> {
  const { id } = message;
  const ask = (key: string) =>
    api.post<Omit<OnceMedia, 'ends'> & { expires: number }>(`/api/messages/${id}/open-once`, { key }, { once: true });
  try {
    const { expires, ...media } = await resend(id, ask);
    unheard.delete(id);
    return { ...media, ends: endOf(expires, media.ttl * 1000) };
  } catch (error) {
    if (isUnanswered(error)) unheard.add(id);
    else unheard.delete(id);
    drawCard(message);
    throw error;
  }
}

/** Opens a view-once picture or video. Closing it deletes the file from the device. */
export async function openOnce(message: Message): Promise<void> {
  const { id } = message;
  const known = unseen.get(id);
  const media = known && known.ends > Date.now() ? known : await claim(message);
  const { url, kind, ends, ttl } = media;
  unseen.set(id, media);
  const seen = () => void unseen.delete(id);
  haptic(12);
  const video = kind === 'video';
  const layer = h(html`
    <div class="once">
      <header><span>${icon('eyeOff', 18)}Один просмотр</span><button class="icon-btn" aria-label="Закрыть">${icon('close')}</button></header>
      <span class="spin"></span>
      <footer><div class="progress" style="--p:1"></div>После закрытия ${video ? 'видео' : 'фото'} исчезнет навсегда</footer>
    </div>`);
  const { close, signal } = openPanel(layer, { leave: 250 });
  layer.ariaLabel = `${video ? 'Видео' : 'Фото'} на один просмотр`;
  forbidScreenshots(signal);
  $('button', layer)!.addEventListener('click', close);
  for (const event of ['contextmenu', 'selectstart', 'dragstart']) layer.addEventListener(event, (one) => one.preventDefault());

  const left = () => {
    const part = (ends - Date.now()) / (ttl * 1000);
    $('.progress', layer)!.style.setProperty('--p', String(Math.max(0, part)));
    if (part <= 0) close();
  };
  const clock = setInterval(left, 250);
  signal.addEventListener('abort', () => {
    clearInterval(clock);
    drawCard(message);
    if (isUnseen(id)) after(ends - Date.now(), () => drawCard(message));
  });

  const fail = (words: string) => {
    if (!signal.aborted) toast(words);
    close();
  };
  try {
    const shown = video ? player(url, signal, seen, close, () => fail('Не удалось открыть видео')) : await photo(url, signal);
    if (signal.aborted) return;
    $('.spin', layer)!.replaceWith(shown);
    if (!video) seen();
  } catch (error) {
    // The service has answered that the file is gone.
    if (error instanceof ApiError) seen();
    fail('Не удалось открыть');
  }
}

/**
 * The end of the viewing time by this device's clock. The time has only just begun, so an end in the past or too far
 * in the future means that the clock is wrong: the full time is used then, or the file would be lost unseen.
 */
function endOf(expires: number, whole: number): number {
  const left = expires - Date.now();
  return Date.now() + (left > 0 && left < whole ? left : whole);
}

/** Loads the photo past all caches and shows it from memory, so that nothing of it stays on the device. */
async function photo(url: string, signal: AbortSignal): Promise<HTMLElement> {
  const answer = await fetch(mediaUrl(url), { cache: 'no-store', signal });
  if (!answer.ok) throw new ApiError(`HTTP ${answer.status}`, answer.status);
  const copy = URL.createObjectURL(await answer.blob());
  if (signal.aborted) URL.revokeObjectURL(copy);
  else signal.addEventListener('abort', () => URL.revokeObjectURL(copy));
  return h(html`<img src="${copy}" alt="Фото на один просмотр" draggable="false">`);
}

function player(url: string, signal: AbortSignal, onSeen: () => void, onEnd: () => void, onFail: () => void): HTMLElement {
  const video = h<HTMLVideoElement>(html`
    <video src="${mediaUrl(url)}" data-once autoplay playsinline controls controlslist="nodownload noremoteplayback" disablepictureinpicture disableremoteplayback></video>`);
  video.addEventListener('loadeddata', onSeen, { signal });
  video.addEventListener('ended', onEnd, { signal });
  video.addEventListener('error', onFail, { signal });
  signal.addEventListener('abort', () => {
    video.pause();
    video.removeAttribute('src');
    video.load();
  });
  return video;
}
