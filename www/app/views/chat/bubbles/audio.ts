/*
 * Draws an audio message as a card with cover art, title and seek bar. The player's state for this
 * message is read at each draw, so a redrawn row shows the current button, position and time.
 */
import { fsize } from '#common/format';
import { parseName } from '#common/trackname';
import { artBg, trackSeed } from '#kit/art';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { musicSign, musicState } from '../players/music';
import { playLabel } from '../players/voice';
import { type Body, ending } from './frame';

export const audio: Body<'audio'> = (frame) => {
  const { message, sender, head } = frame;
  const file = message.media ?? {};
  const { title, performer } = parseName(file);
  const { active, playing, part, time } = musicState(message.id, file.duration);
  // Some covers are as light as the white icon on them.
  const art = `background:linear-gradient(rgba(0,0,0,.3) 0 0),${artBg(trackSeed({ title, performer }))};color:#fff`;
  // Without a performer the second line gives the file size, with 0 for an unknown one.
  const words = html`<span class="name">${title}</span><span class="m-by">${performer || fsize(file.size ?? 0)}</span>`;
  // A pending message gets a card without actions or a seek bar. The bar of an inactive track is
  // hidden by `visibility`, so it keeps its room and the card doesn't change height when playback
  // starts.
  const card = message.pending
    ? html`<div class="m-card"><span class="m-play" style="${art}">${icon('music', 20)}</span><span class="grow">${words}</span></div>`
    : html`<div class="m-card" data-act="music" data-music="${message.id}" data-length="${file.duration || 0}">
        <button class="m-play" style="${art}" aria-label="${playLabel(playing)}">${musicSign(playing)}</button>
        <span class="grow">${words}<span class="m-seek" data-act="seekMusic"><span class="progress" style="--p:${part}${active ? '' : ';visibility:hidden'}"></span></span><span data-time>${time}</span></span>
      </div>`;
  return { content: html`${sender}${head}${card}${ending(frame)}` };
};
