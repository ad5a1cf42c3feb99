import { dur, fsize } from '#core/format';
import { parseName } from '#core/trackname';
import { artBg } from '#kit/art';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, ending } from './frame';

export const audio: Body<'audio'> = (frame) => {
  const { message, sender, head } = frame;
  const file = message.media ?? {};
  const { title, performer } = parseName(file);
  const details = [performer || fsize(file.size ?? 0), file.duration && dur(file.duration)].filter(Boolean).join(' · ');
  const card = html`<span class="m-play" style="background:${artBg(`${title}|${performer}`)}">${icon('music', 20)}</span><span class="grow"><span class="name">${title}</span>${details}</span>`;
  return {
    content: html`${sender}${head}${
      message.pending ? html`<div class="m-card">${card}</div>` : html`<button class="m-card" data-act="music">${card}</button>`
    }${ending(frame)}`,
  };
};
