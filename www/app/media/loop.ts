import type { StoredFile } from '#common/types';
import { mediaUrl } from '#core/address';
import { type Html, html } from '#kit/html';

/** Whether a "GIF" is a video without sound. */
export const isFilm = ({ url, mime }: Pick<StoredFile, 'url' | 'mime'>): boolean =>
  !!mime?.startsWith('video/') || /\.(?:mp4|webm|mov)(?:$|\?)/i.test(url ?? '');

/** A GIF or looping video. Browsers pause such videos outside the window by themselves. */
export const loopEl = (file: StoredFile): Html =>
  isFilm(file)
    ? html`<video src="${mediaUrl(file.url)}" muted autoplay loop playsinline tabindex="-1"></video>`
    : html`<img src="${mediaUrl(file.url)}" alt="" loading="lazy" decoding="async" draggable="false">`;
