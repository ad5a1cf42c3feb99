/*
 * Draws a place as a map that can be tapped. A fixed place has its title on the map, while a live
 * one is wider and has a caption below, which comes from a module loaded on demand. Both share
 * `mapBox`, which also draws the pin and the meta line.
 */
import { mapTiles } from '#components/map';
import { isLive } from '#core/messages/liveplaces';
import { saverActive } from '#core/settings';
import { isMe } from '#core/state';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { livePlaces } from '#screens';
import { later } from '../list/later';
import { type Body, type Frame, headBlock } from './frame';
import { dsLoaded } from './held';
import { metaHtml } from './meta';

const WIDTH = 260;
/** A live location has a wider map: the line below it needs the room. */
const MOVING = 300;

/** The map of a place, with the sender's avatar or a pin on it. */
function mapBox(frame: Frame<'location'>, caption = '', ended = false): Html {
  const { view, message, own } = frame;
  const { lat = 0, lng = 0, live } = message.media ?? {};
  // Under data saving a fixed place is drawn without tiles until its message is in `dsLoaded`.
  // Live maps are exempt. Unlike in `heldBack`, the sender makes no difference here.
  const held = !live && saverActive() && !dsLoaded.has(message.id ?? 0);
  const pin =
    live && message.sender
      ? html`<span class="pin person ${!ended && 'live'}">${avatar(message.sender, 34)}</span>`
      : html`<span class="pin">${icon('location', 34)}</span>`;
  const width = live ? MOVING : WIDTH;
  return html`
    <button class="media-box map ${ended && 'ended'}" style="width:${width}px;aspect-ratio:${width}/${ended ? 96 : 170}" data-act="map">
      <span class="unseen">Карта</span>${!held && mapTiles(lat, lng)}${pin}${caption && html`<span class="m-chip">${caption}</span>`}
      ${metaHtml(view, message, own, 'over')}
    </button>`;
}

const still: Body<'location'> = (frame) => ({
  look: 'media',
  width: WIDTH,
  content: html`${headBlock(frame)}${mapBox(frame, frame.message.media?.title || 'Геопозиция')}`,
});

const moving: Body<'location'> = later(async () => {
  const { liveCaption } = await livePlaces();
  return (frame) => {
    // `isLive` is asked at each draw, so a row redrawn after the sharing is over gets the lower
    // map, 300 by 96, and a pin without the `live` class.
    const place = frame.message.media ?? {};
    return {
      look: 'media',
      width: MOVING,
      content: html`${headBlock(frame)}${mapBox(frame, '', !isLive(place))}${liveCaption(place, isMe(frame.message.sender))}`,
    };
  };
});

/**
 * The choice rests on the `live` field and not on `isLive`, so a live place that has ended keeps
 * its own layout.
 */
export const location: Body<'location'> = (frame) => (frame.message.media?.live ? moving : still)(frame);
