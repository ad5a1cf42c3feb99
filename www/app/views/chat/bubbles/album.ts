/*
 * Draws an album as a grid of cells in one bubble, with the caption below. Whether media are held
 * back is decided once for the whole message, whereas a spoiler is decided for each item. These
 * two answers pick a cell's picture, its class, its label and the action of a tap.
 */
import type { AlbumItem } from '#common/types';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, headBlock, textBlock } from './frame';
import { heldBack } from './held';
import { firstFrame, picture } from './media';
import { metaHtml } from './meta';
import { isVeiled, spoilerOverlay, VEILED } from './spoiler';
import { isUploading, uploadCover } from './upload';

/** How many pictures of an album are larger, in rows of two. The others fill rows of three. */
const halfWidth = (count: number): number => [0, 4, 2][count % 3];

export const album: Body<'album'> = (frame) => {
  const { view, message, own } = frame;
  const items = message.media?.items ?? [];
  const waits = heldBack(message);

  const cell = (item: AlbumItem, i: number): Html => {
    const video = item.type === 'video';
    // Holding back goes before the veil: a held cell shows an icon, so there is nothing to cover
    // yet.
    const veiled = !waits && isVeiled(message, item);
    const shown = waits
      ? icon(video ? 'video' : 'image', 24)
      : video
        ? html`${firstFrame(item)}<span class="m-play">${icon('play', 20)}</span>`
        : picture(item);
    const content = html`${shown}${veiled && spoilerOverlay}`;
    // With 5 items, 5 % 3 is 2, so the first two are halves and three fill the next row. With 4
    // items all are halves, with 6 none.
    const look = ['cell', i < halfWidth(items.length) && 'half', waits ? 'held' : veiled && 'veiled'].filter(Boolean).join(' ');
    if (message.pending) return html`<div class="${look}">${content}</div>`;
    const hint = waits ? ' — нажмите, чтобы загрузить' : veiled ? VEILED : '';
    const label = `${video ? 'Видео' : 'Фото'} ${i + 1} из ${items.length}${hint}`;
    return html`<button class="${look}" data-act="${waits ? 'load' : veiled ? 'unveil' : 'media'}" data-i="${i}" aria-label="${label}">${content}</button>`;
  };

  return {
    look: 'media',
    width: 280,
    content: html`${headBlock(frame)}<div class="album">${items.map(cell)}${
      isUploading(message) && uploadCover()
    }${!message.text && metaHtml(view, message, own, 'over')}</div>${message.text && textBlock(frame)}`,
  };
};
