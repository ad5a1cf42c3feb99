/*
 * Renders the line below a live location as markup: a finished state, or a running one with the
 * age of the position, a ring of remaining time and, for the sharer, a stop button. Nothing here
 * updates markup already on screen. Loading the module starts one timer that emits `live:tick`,
 * and whoever listens has to redraw.
 */
import type { LocationMedia } from '#common/types';
import { bus } from '#core/bus';
import { isLive } from '#core/messages/liveplaces';
import { type Html, html } from '#kit/html';
import { freshness, shortLeft, timeLeft } from './words';
import './liveplaces.css';

// Updates the remaining time in captions on screen.
setInterval(() => bus.emit('live:tick'), 30_000);

/** The circumference of the circle, whose radius is 15. */
const ROUND = 94.25;

function ring({ until = 0, period = 0 }: LocationMedia): Html {
  // The share of the period still to run, kept within 0 and 1. `until` is in ms but `period` in
  // seconds: with a period of 900 and 450 s left it is 0.5, so the dash offset is 47.125 and half
  // the circle shows. `|| 1` avoids a division by zero when there is no period.
  const left = Math.min(1, Math.max(0, (until - Date.now()) / (period * 1000 || 1)));
  const long = timeLeft(until);
  return html`
    <span class="live-left" title="${long}"><svg class="ring" viewBox="0 0 36 36" width="36" height="36" aria-hidden="true">
      <circle cx="18" cy="18" r="15"/><circle cx="18" cy="18" r="15" stroke-dasharray="${ROUND}" stroke-dashoffset="${(1 - left) * ROUND}"/>
    </svg><span aria-hidden="true">${shortLeft(until)}</span><span class="unseen">${long}</span></span>`;
}

/** The line below the map of a live location. */
export function liveCaption(place: LocationMedia, mine: boolean): Html {
  if (!isLive(place))
    return html`<div class="live-line"><i></i><span class="grow">Трансляция завершена<small>последнее место</small></span></div>`;
  return html`
    <div class="live-line on"><i></i><span class="grow">${mine ? 'Вы в эфире' : 'Трансляция геопозиции'}<small>${freshness(place.updated)}</small></span>${ring(place)}</div>
    ${mine && html`<button type="button" class="btn small live-stop" data-act="stopLive">Остановить</button>`}`;
}
