import type { Sticker, StickerMedia } from '#common/types';
import { mediaUrl } from '#core/address';
import { animEmoji } from '#kit/emoji';
import { type Html, html } from '#kit/html';
import './sticker.css';

/** "tgs" for a vector animation, "webm" for a video, otherwise the type of its picture. */
export const kindOf = ({ kind, url = '' }: Partial<Sticker>): string =>
  (kind || /\.(tgs|webm|webp|png|gif|jpe?g)(?:\?|$)/i.exec(url)?.[1] || 'webp').toLowerCase();

const moves = (sticker: Partial<Sticker>): boolean => /^(?:tgs|webm)$/.test(kindOf(sticker));

interface Options {
  /** In pixels, or any CSS length. */
  size?: number | string;
  /** With false, only the still picture is shown and loaded. */
  play?: boolean;
  cls?: string;
}

/** A sticker, or anything like it: the still picture first, and the animation while it is visible. */
export function stickerEl(sticker: Partial<Sticker>, { size = 160, play = true, cls = '' }: Options = {}): Html {
  const { url, preview } = sticker;
  const moving = moves(sticker);
  const still = mediaUrl(preview || (moving ? '' : url));
  const length = typeof size === 'number' ? `${size}px` : size;
  return html`<span class="stk ${cls}" style="--s:${length}" ${play && moving && html`data-stk="${mediaUrl(url)}" data-k="${kindOf(sticker)}"`}>${
    still ? html`<img class="stk-p" src="${still}" alt="" loading="lazy" decoding="async" draggable="false">` : html`<i class="stk-ph"></i>`
  }</span>`;
}

/** Earlier versions sent ghosts by number. These emoji replace them. */
const GHOSTS = ['👋', '😍', '😂', '😎', '😢', '😡', '😮', '😴', '🥳', '🤔', '😘', '👍', '😭', '😵', '☺️', '🤩', '🎶', '😅', '🔥', '🙂'];

/** The content of a sticker message, or null when it has no picture. */
export function stickerHtml({ builtin, emoji, id, ...sticker }: StickerMedia): Html | null {
  if (builtin) return animEmoji((builtin === 'ghost' ? GHOSTS[id ?? -1] : emoji) || '😊', 160, 'st');
  return sticker.url ? stickerEl(sticker, { size: '100%' }) : null;
}
