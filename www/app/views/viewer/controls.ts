/*
 * Makes the markup of the video controls and writes the state of the video into it. `playerHtml`
 * leaves the play, sound and full screen buttons empty, so `showButtons` has to run once at the
 * beginning and again after each change. `showTime` moves the position, and `showJump` adds a
 * symbol that removes itself. The functions keep no state and find their elements by class and
 * `data-act`, so these names must stay the same in the markup and here.
 */
import { mdiFastForward10, mdiFullscreen, mdiFullscreenExit, mdiRewind10, mdiVolumeOff } from '@mdi/js?media';
import { dur } from '#common/format';
import { mediaUrl } from '#core/address';
import { $, $$, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { toolIcon } from '#kit/toolicon';
import type { ViewerItem } from './screens';
import { trackHtml } from './track';

/** The markup of a video's controls. Their behaviour is in `player.ts`. */

export const playerHtml = ({ url, poster }: ViewerItem) => html`
  <div class="player">
    <video src="${mediaUrl(url)}#t=0.001" ${poster && html`poster="${mediaUrl(poster)}"`} preload="metadata" playsinline></video>
    <i class="spin" role="status" aria-label="Загрузка"></i>
    <div class="player-mid">
      <button data-act="back" aria-label="Назад на 10 секунд">${toolIcon(mdiRewind10, 30)}</button>
      <button class="main" data-act="play"></button>
      <button data-act="on" aria-label="Вперёд на 10 секунд">${toolIcon(mdiFastForward10, 30)}</button>
    </div>
    <div class="player-bar">
      ${trackHtml}
      <div>
        <button class="icon-btn" data-act="play"></button>
        <span class="grow"><b>0:00</b> / <span>0:00</span></span>
        <button class="player-speed" data-act="speed" title="Скорость">1×</button>
        <button class="icon-btn" data-act="mute"></button>
        <button class="icon-btn" data-act="full"></button>
      </div>
    </div>
  </div>`;

/** Shows the position, given as a part of the length. */
export function showTime(el: HTMLElement, part: number, length: number): void {
  // `part` runs from 0 to 1: with 0.25 and a length of 120, the position is 30 seconds.
  const time = dur(part * length);
  el.style.setProperty('--p', String(part));
  $('.player-bar b', el)!.textContent = time;
  $('.player-bar b + span', el)!.textContent = dur(length);
  const track = $('.player-track', el)!;
  // Assistive technology gets whole seconds as numbers and the readable time as text.
  track.ariaValueNow = String(Math.round(part * length));
  track.ariaValueMax = String(Math.round(length));
  track.ariaValueText = `${time} из ${dur(length)}`;
}

/** Updates the icons and labels of the play and sound buttons. */
export function showButtons(el: HTMLElement, { paused, muted }: HTMLVideoElement): void {
  // There are two of these: the large one in the middle and the small one in the bar.
  for (const button of $$('[data-act="play"]', el)) {
    fill(button, icon(paused ? 'play' : 'pause', button.matches('.main') ? 44 : 24));
    button.ariaLabel = paused ? 'Воспроизвести' : 'Пауза';
  }
  const mute = $('[data-act="mute"]', el)!;
  fill(mute, muted ? toolIcon(mdiVolumeOff, 24) : icon('speaker'));
  mute.ariaLabel = muted ? 'Включить звук' : 'Выключить звук';
  const full = $('[data-act="full"]', el)!;
  // This comes from the document and not from the video, so a change of full screen needs its own
  // call of this function.
  const filled = !!document.fullscreenElement;
  fill(full, toolIcon(filled ? mdiFullscreenExit : mdiFullscreen, 24));
  full.ariaLabel = filled ? 'Выйти из полного экрана' : 'На весь экран';
}

/** Shows a symbol at the side of a double tap. */
export function showJump(el: HTMLElement, seconds: number): void {
  // A quick second jump replaces the first symbol, so that two never overlap.
  $('.player-jump', el)?.remove();
  // Only the sign of `seconds` is used; the label is fixed at 10.
  const flash =
    seconds < 0
      ? html`<div class="player-jump">${toolIcon(mdiRewind10, 36)}−10 с</div>`
      : html`<div class="player-jump next">${toolIcon(mdiFastForward10, 36)}+10 с</div>`;
  const shown = h(flash);
  // Removal depends on the style sheet giving the symbol an animation. Without one it would stay
  // until the next jump.
  shown.addEventListener('animationend', () => shown.remove());
  el.append(shown);
}
