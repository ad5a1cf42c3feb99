/*
 * Keeps the mini player in step with the player. Loading this module subscribes it to two bus
 * events: a change redraws the whole bar, creating or removing it as needed, and a time event
 * moves only the ring. The bar element and the key of the track it shows are shared by all the
 * functions here.
 */
import { drawPlay, equaliser } from '#components/tracks';
import { bus } from '#core/bus';
import { onActs } from '#kit/actions';
import { artBg, cover, trackSeed } from '#kit/art';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { appRoot } from '#kit/overlays';
import { player } from '#media/player/player';
import { trackKey } from '#media/player/track';
import './player.css';

/**
 * `pathLength="100"` makes the second circle count as 100 units long whatever its radius, so
 * `drawTime` can give its dash in percent.
 */
const barHtml = html`
  <div class="audio-bar" role="region" aria-label="Плеер">
    <button class="grow" data-act="open"><span class="unseen">Открыть плеер: </span><span class="audio-cover"></span><span class="grow"><span class="name"></span><small class="name"></small></span></button>
    <button class="icon-btn skip-back" data-act="prev" aria-label="Предыдущий">${icon('skipPrev', 22)}</button>
    <span class="audio-ring"><svg class="ring" viewBox="0 0 40 40"><circle cx="20" cy="20" r="18"/><circle cx="20" cy="20" r="18" pathLength="100"/></svg><button class="icon-btn" data-act="toggle"></button></span>
    <button class="icon-btn" data-act="next" aria-label="Следующий">${icon('skipNext', 22)}</button>
    <button class="icon-btn" data-act="stop" aria-label="Закрыть плеер">${icon('close', 18)}</button>
  </div>`;

let bar: HTMLElement | null = null;
let shown = '';

function build(): HTMLElement {
  const el = h(barHtml);
  onActs(el, {
    // The full player is loaded on the first press, not together with the bar.
    open: () => void import('./full').then(({ openFull }) => openFull()),
    prev: () => player.prev(),
    toggle: () => player.toggle(),
    next: () => void player.next(),
    stop: () => player.stop(),
  });
  appRoot().append(el);
  // A new bar has an empty cover. Without this reset, the track shown before the last stop would
  // count as drawn already and stay without its picture.
  shown = '';
  return el;
}

function drawTime(): void {
  // While loading, the ring shows a fixed quarter. Otherwise a progress of 0.4 gives the dash "40
  // 100".
  const part = player.loading ? 0.25 : player.progress;
  if (bar) $('circle + circle', bar)!.setAttribute('stroke-dasharray', `${part * 100} 100`);
}

/** Draws the mini player, or removes it when there is no track. */
export function drawBar(): void {
  const { current, playing, loading, queue } = player;
  if (!current) {
    bar?.remove();
    bar = null;
    return;
  }
  bar ??= build();
  const key = trackKey(current);
  // Pausing or loading also leads here, so the cover is rebuilt only for another track.
  if (key !== shown) {
    shown = key;
    fill($('.audio-cover', bar)!, cover(current, { over: equaliser }));
    bar.style.setProperty('--art', artBg(trackSeed(current)));
  }
  $('.name', bar)!.textContent = current.title;
  // Without a performer, the place in the queue is shown, counted from 1.
  $('small', bar)!.textContent = current.performer || `Трек ${queue.index + 1} из ${queue.list.length}`;
  bar.classList.toggle('paused', !playing);
  bar.classList.toggle('loading', loading);
  drawPlay($('.audio-ring > button', bar)!, playing, 20);
  drawTime();
}

bus.on('player:change', drawBar);
bus.on('player:time', drawTime);
