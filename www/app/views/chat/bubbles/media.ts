/*
 * Draws pictures, GIFs and videos in a box whose size is settled before the file loads. `fit`
 * proposes the size, which is then widened for a caption or raised to stay easy to tap. Media that
 * are held back show an icon and their size instead of loading, and veiled ones lie under a
 * spoiler. The same two flags choose what a tap does.
 */
import { dur, fsize } from '#common/format';
import type { PictureMedia, StoredFile } from '#common/types';
import { mediaUrl } from '#core/address';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { loopEl } from '#media/loop';
import { fit } from './fit';
import { type Body, headBlock, textBlock } from './frame';
import { heldBack } from './held';
import { metaHtml } from './meta';
import { isVeiled, spoilerOverlay, VEILED } from './spoiler';
import { isUploading, uploadCover } from './upload';

const CAPTIONED = 230;
/** A panorama is at least this high: lower ones are hard to tap, and the time wouldn't fit on them. */
const LOWEST = 64;

const KINDS = { image: 'Фото', gif: 'GIF', video: 'Видео' };

export const picture = (media: Pick<StoredFile, 'url'>, cls = ''): Html =>
  html`<img ${cls && html`class="${cls}"`} src="${mediaUrl(media.url)}" alt="" loading="lazy" decoding="async" draggable="false">`;

/** A video without a preview picture shows its first frame. */
export const firstFrame = (media: Pick<StoredFile, 'url'>): Html =>
  html`<video src="${mediaUrl(media.url)}#t=0.1" preload="metadata" muted playsinline tabindex="-1"></video>`;

/**
 * Stands in for the media without requesting the file. If the size is unknown, the chip invites to
 * load instead.
 */
function held(kind: keyof typeof KINDS, { size, duration }: PictureMedia): Html {
  const sign = icon(kind === 'gif' ? 'gif' : kind === 'video' ? 'video' : 'image', 30);
  const length = kind === 'video' && duration ? ` · ${dur(duration)}` : '';
  return html`${sign}<span class="m-chip">${size ? fsize(size) : 'Загрузить'}${length}</span>`;
}

export const media: Body<keyof typeof KINDS> = (frame) => {
  const { view, message, own } = frame;
  const file = message.media ?? {};
  const kind = message.type;
  const video = kind === 'video';
  const sized = Number(file.w) > 0 && Number(file.h) > 0;
  const waits = heldBack(message);
  // Held media aren't veiled: the first tap loads them, and only then can the spoiler be drawn and
  // lifted.
  const veiled = !waits && isVeiled(message);

  // biome-ignore lint/suspicious/noFocusedTests: not the test runner's
  const box = fit(file.w, file.h, kind === 'gif' ? 240 : 280);
  // A caption needs room: a picture of 1000 by 4000 fits into 140 by 360, and with text its box
  // becomes 230 wide. Videos and media of unknown size keep the width from `fit`.
  const width = message.text && sized && !video ? Math.max(CAPTIONED, box.width) : box.width;
  // A panorama of 2000 by 100 would be 280 by 14, so its box is raised to 64.
  const height = Math.max(LOWEST, box.height);
  // A picture that doesn't fill its box is centred in it, over a blurred copy of itself.
  const whole = !video && (!sized || width > box.width || height > box.height);
  // Without known dimensions the box gets a width only, and the loaded picture decides the height.
  // A held one has no picture to do so and keeps the fixed ratio.
  const grows = !video && !sized && !waits;

  const classes = ['media-box', waits ? 'held' : whole && 'whole', grows && 'auto', veiled && 'veiled'].filter(Boolean).join(' ');
  const style = grows ? `width:${width}px` : `width:${width}px;aspect-ratio:${width}/${height}`;
  const content = waits
    ? held(kind, file)
    : video
      ? html`${firstFrame(file)}<span class="m-play">${icon('play', 26)}</span>${!!file.duration && html`<span class="m-chip">${dur(file.duration)}</span>`}`
      : html`${whole && picture(file, 'copy')}${kind === 'gif' ? loopEl(file) : picture(file)}${kind === 'gif' && html`<span class="m-chip" aria-hidden="true">GIF</span>`}`;
  const inside = html`<span class="unseen">${KINDS[kind]}${waits && ', загрузить'}${veiled && VEILED}</span>${content}${veiled && spoilerOverlay}${isUploading(message) && uploadCover()}${!message.text && metaHtml(view, message, own, 'over')}`;

  // A pending message is a `div` without an action, so a tap can't open it. The meta line lies
  // over the media only if there is no text, since `textBlock` brings its own.
  return {
    look: 'media',
    width,
    content: html`${headBlock(frame)}${
      message.pending
        ? html`<div class="${classes}" style="${style}">${inside}</div>`
        : html`<button class="${classes}" style="${style}" data-act="${waits ? 'load' : veiled ? 'unveil' : 'media'}">${inside}</button>`
    }${message.text && textBlock(frame)}`,
  };
};
