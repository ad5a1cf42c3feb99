import { mapTiles } from '#components/map';
import { saverActive } from '#core/settings';
import type { LocationMedia } from '#core/types';
import { avatar } from '#kit/avatar';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, headBlock } from './frame';
import { dsLoaded } from './held';
import { metaHtml } from './meta';

/** Whether a place is still being followed. */
const liveOn = ({ live, stopped, until = 0 }: LocationMedia): boolean => !!live && !stopped && until > Date.now();

export const location: Body<'location'> = (frame) => {
  const { view, message, own } = frame;
  const place = message.media ?? {};
  const { lat = 0, lng = 0, live, title } = place;
  const held = !live && saverActive() && !dsLoaded.has(message.id ?? 0);
  const now = liveOn(place);
  const caption = live ? (now ? 'Трансляция геопозиции' : 'Трансляция завершена') : title || 'Геопозиция';
  const pin =
    live && message.sender
      ? html`<span class="pin person ${now && 'live'}">${avatar(message.sender, 34)}</span>`
      : html`<span class="pin">${icon('location', 34)}</span>`;
  return {
    look: 'media',
    width: 260,
    content: html`${headBlock(frame)}<button class="media-box map" style="width:260px;aspect-ratio:260/170" data-act="map"><span class="unseen">Карта</span>${!held && mapTiles(lat, lng)}${pin}<span class="m-chip">${caption}</span>${metaHtml(view, message, own, 'over')}</button>`,
  };
};
