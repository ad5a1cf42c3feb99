import type { StoredFile } from '#common/types';
import { mediaUrl } from '#core/address';
import { type Html, html } from '#kit/html';

/** Whether a "GIF" is in truth a short film without sound. */
export const isFilm = ({ url, mime }: Pick<StoredFile, 'url' | 'mime'>): boolean =>
  !!mime?.startsWith('video/') || /\.(?:mp4|webm|mov)(?:$|\?)/i.test(url ?? '');

/** A short loop that moves by itself, as a picture or as a film. The browser stops a film that nobody sees. */
export const loopEl = (file: StoredFile): Html =>
  isFilm(file)
    ? html`<video src="${mediaUrl(file.url)}" muted autoplay loop playsinline tabindex="-1"></video>`
    : html`<img src="${mediaUrl(file.url)}" alt="" loading="lazy" decoding="async" draggable="false">`;
