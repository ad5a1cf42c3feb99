import type { Face } from '#common/types';
import { mediaUrl } from '#core/address';
import { settings } from '#core/settings';
import { type Html, html } from './html';
import { icon } from './icons';

const characters = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** Names that begin with one or two of these letters need no `Intl.Segmenter`, which is slow: no combining character can follow. */
const PLAIN = /^[a-zа-яё](?=[a-zа-яё\s]|$)/i;

/** The first character as a person sees it: a whole emoji, for example. */
export const firstCharacter = (text: string): string =>
  PLAIN.exec(text)?.[0] ?? characters.segment(text)[Symbol.iterator]().next().value?.segment ?? '';

/** Up to two initials. */
export function initials(name: string | null | undefined): string {
  const words = String(name ?? '')
    .trim()
    // A lone dash or dot between two words is no word.
    .split(/\s+(?:\p{P}+\s+)?/u, 2)
    .map((word) => word.replace(/^[«„“"(]+(?=.)/, ''));
  return words.map(firstCharacter).join('').toUpperCase() || '?';
}

interface AvatarOptions {
  /** Missing where presence isn't shown. */
  online?: boolean;
  /** A CSS background, drawn as a ring around the picture. Never pass a value from outside. */
  ring?: string;
}

/** The round picture of a user or chat. */
export function avatar(face: Face, size = 48, { online, ring }: AvatarOptions = {}): Html {
  const picture = mediaUrl(face.avatar);
  const moving = face.avatar_video && !face.saved && settings.animations && !settings.reduceMotion && size >= (settings.liteMode ? 90 : 36);
  const classes = ['avatar', `g${face.saved ? 5 : (face.color ?? 0) & 7}`];
  if (online) classes.push('online');
  if (ring) classes.push('fr');
  else if (face.frame && size >= 34) classes.push('fr', ...(/^[\w-]+$/.exec(face.frame) ?? []));
  let content: Html | string;
  if (face.saved) content = icon('bookmark', Math.round(size / 2));
  else if (moving)
    content = html`<video src="${mediaUrl(face.avatar_video)}" ${picture && html`poster="${picture}"`} muted loop autoplay playsinline disablepictureinpicture preload="metadata"></video>`;
  else if (picture) content = html`<img src="${picture}" alt="" loading="lazy" decoding="async">`;
  else content = initials(face.title || face.name);
  return html`<span class="${classes.join(' ')}" style="--sz:${size}px${ring && `;--fr:${ring}`}" data-uid="${face.id}"><span class="av" aria-hidden="true">${content}</span>${online !== undefined && html`<i class="dot"></i>`}</span>`;
}
