/*
 * Holds the panel of the queue and fills it from the player's list, starting at the current track.
 * The panel's markup stays, and each call of `drawQueue` replaces only the rows.
 */
import { dur } from '#common/format';
import { equaliser } from '#components/tracks';
import { cover } from '#kit/art';
import { $, each, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { player } from '#media/player/player';

/** So many tracks are shown. */
const MOST = 40;

export const queueHtml = html`
  <aside class="audio-queue" aria-label="Очередь" inert>
    <header class="sheet-head"><h2>Далее в очереди</h2><button class="icon-btn" data-act="hideQueue" aria-label="Закрыть очередь">${icon('close', 20)}</button></header>
    <div class="grow"></div>
  </aside>`;

/** Draws the current track and the next ones. */
export function drawQueue(panel: HTMLElement): void {
  const { index, list } = player.queue;
  // `i` counts from the current track, but `data-i` must be the place in the whole queue. With an
  // index of 3 the rows carry 3, 4, 5 and so on. Row 0 is the current track: it is marked and
  // shows the equaliser instead of a length.
  const rows = each(list.slice(index, index + MOST), (track, i) => {
    return html`
      <button class="${i ? 'item track' : 'item track on'}" data-act="pick" data-i="${index + i}">
        ${cover(track, { letter: true })}<span class="grow"><span class="name">${track.title}</span><small>${track.performer}</small></span><span class="value">${i ? dur(track.duration) : equaliser}</span>
      </button>`;
  });
  fill($('.grow', panel)!, html`${rows}`);
}
