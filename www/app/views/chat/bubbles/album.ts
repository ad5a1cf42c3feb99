import type { AlbumItem } from '#core/types';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, headBlock, textBlock } from './frame';
import { heldBack } from './held';
import { firstFrame, picture } from './media';
import { metaHtml } from './meta';
import { isUploading, uploadCover } from './upload';

/** Columns for one, two, three and four pictures; more stand in threes. */
const COLUMNS = [1, 2, 3, 2];

export const album: Body<'album'> = (frame) => {
  const { view, message, own } = frame;
  const items = message.media?.items ?? [];
  const waits = heldBack(message);

  const cell = (item: AlbumItem, i: number): Html => {
    const video = item.type === 'video';
    const content = waits
      ? icon(video ? 'video' : 'image', 24)
      : video
        ? html`${firstFrame(item)}<span class="m-play">${icon('play', 20)}</span>`
        : picture(item);
    if (message.pending) return html`<div class="cell">${content}</div>`;
    const label = `${video ? 'Видео' : 'Фото'} ${i + 1} из ${items.length}${waits ? ' — нажмите, чтобы загрузить' : ''}`;
    return html`<button class="${waits ? 'cell held' : 'cell'}" data-act="${waits ? 'load' : 'media'}" data-i="${i}" aria-label="${label}">${content}</button>`;
  };

  return {
    look: 'media',
    width: 280,
    content: html`${headBlock(frame)}<div class="album" style="--n:${COLUMNS[items.length - 1] ?? 3}">${items.map(cell)}${
      isUploading(message) && uploadCover()
    }${!message.text && metaHtml(view, message, own, 'over')}</div>${message.text && textBlock(frame)}`,
  };
};
