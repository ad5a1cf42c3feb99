import { dur, fsize } from '#core/format';
import type { AudioMedia } from '#core/types';
import { artBg } from '#kit/art';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, ending } from './frame';

/** Title and performer of a track: its tags, else what its file name tells. */
export function parseName({ name, title, performer }: Pick<AudioMedia, 'name' | 'title' | 'performer'>): {
  title: string;
  performer: string;
} {
  if (title) return { title, performer: performer ?? '' };
  const bare = (name || 'Аудио').replace(/\.[a-z\d]+$/i, '').replaceAll('_', ' ');
  const at = bare.search(/\s[-–—]\s/);
  return at > 0 ? { title: bare.slice(at + 3).trim(), performer: bare.slice(0, at).trim() } : { title: bare, performer: '' };
}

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
