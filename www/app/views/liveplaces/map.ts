/*
 * Shows one location message in a full sheet and keeps it current. The newest media is held in
 * `place`: an edit of the message, or a fresh request after a resync, replaces it and redraws,
 * while the tick redraws only to bring the times up to date. The bus listeners and the request all
 * carry the sheet's signal, so they end with it. If the message is deleted, the sheet closes.
 */
import type { LocationMedia, Message } from '#common/types';
import { mapTiles, openMap } from '#components/map';
import { messages } from '#core/answers';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { isLive } from '#core/messages/liveplaces';
import { isMe } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { stopLive } from './share';
import { freshness, timeLeft } from './words';
import './liveplaces.css';

const TITLE = 'Трансляция геопозиции';

/** Follows a live location on a large map. */
export function openLiveMap(message: Message<'location'>): void {
  const { id, chat_id, sender } = message;
  let place: LocationMedia = message.media ?? {};
  const { el, close, signal } = sheet({
    title: isLive(place) ? TITLE : 'Геопозиция',
    full: true,
    body: html`<div class="live-map"></div>`,
    foot: html`<div class="live-foot"></div>`,
  });

  const map = (): Html => {
    const pin = sender
      ? html`<span class="pin person ${isLive(place) && 'live'}">${avatar(sender, 34)}</span>`
      : html`<span class="pin">${icon('location', 34)}</span>`;
    return html`${mapTiles(place.lat ?? 0, place.lng ?? 0, 16, 2)}${pin}`;
  };
  const foot = (): Html => {
    // Accuracy is compared with undefined below, so a value of 0 is still shown, as ±0 м.
    const { until = 0, updated, accuracy } = place;
    const now = isLive(place) ? `${freshness(updated)} · ${timeLeft(until)}` : 'Трансляция завершена';
    return html`
      <div class="item">
        ${sender && avatar(sender, 44)}
        <span class="grow"><span class="name">${sender?.name ?? 'Геопозиция'}</span><small>${now}${accuracy !== undefined && ` · ±${Math.round(accuracy)}\u00a0м`}</small></span>
      </div>
      <button type="button" class="btn wide" data-act="maps">Открыть в картах</button>
      ${isLive(place) && isMe(sender) && html`<button type="button" class="btn danger wide" data-act="stop">Остановить трансляцию</button>`}`;
  };

  // The map's markup as last drawn. A tick that changes only the words in the foot leaves the map
  // alone, while a new position, or the end of a person's sharing, which takes `live` off the pin,
  // changes the string and redraws it.
  let drawn = '';
  const draw = () => {
    const markup = map();
    // Redrawing the same map tiles would make them flicker.
    if (markup.toString() !== drawn) fill($('.live-map', el)!, markup);
    drawn = markup.toString();
    fill($('.live-foot', el)!, foot());
  };
  draw();
  bus.on('live:tick', draw, { signal });
  const take = (changed: Message) => {
    // Edits of other messages arrive here too.
    if (changed.id !== id) return;
    place = changed.media as LocationMedia;
    draw();
  };
  bus.on('msg:edit', take, { signal });
  // The location may have moved or ended while the connection was lost.
  const ask = async () => {
    // A failed request gives null and leaves the sheet as it is. That differs from an answer
    // without this id, which means the message is gone and closes the sheet.
    const found = await api.get(`/api/chats/${chat_id}/messages?around=${id}&limit=1`, { as: messages, signal }).catch(() => null);
    const now = found?.find((one) => one.id === id);
    if (now) take(now);
    else if (found && !signal.aborted) close();
  };
  bus.on('resync', () => void ask(), { signal });
  bus.on('msg:delete', (gone) => gone.id === id && close(), { signal });
  // Both acts run on a tap and read `place` then, so the maps open at the newest position and not
  // at the one the sheet began with.
  onActs(el, {
    maps: () => openMap(place.lat ?? 0, place.lng ?? 0, 17),
    stop: (button) => void busy(button, () => stopLive(id as number)),
  });
}
