/*
 * Draws paid media that the user hasn't unlocked as a box with a lock, the kind of content and a
 * button with the price. The caption stays readable below it.
 */
import { filesOf } from '#common/messages/content';
import { coins } from '#common/money';
import type { Message } from '#common/types';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, headBlock, textBlock } from './frame';
import { metaHtml } from './meta';

/**
 * All three must hold: a price above 0, files marked as locked, and no unlocking yet.
 */
export const isLocked = (message: Message): boolean => (message.price ?? 0) > 0 && !!filesOf(message).locked && !message.unlocked;

const KINDS = new Map([
  ['image', 'Фото'],
  ['video', 'Видео'],
  ['file', 'Файл'],
  ['audio', 'Аудио'],
]);

/** The box in place of paid media that the user hasn't bought. The service sends no preview of them. */
function lockedHtml(message: Message): Html {
  const { kind = '', count, w, h } = filesOf(message);
  // Height over width, kept between 0.6 and 1.4: a picture of 1000 by 2000 gives 2 and is cut to
  // 1.4, one of 3000 by 1000 is raised to 0.6. An unknown size gives 0.75.
  const shape = Number(w) > 0 && Number(h) > 0 ? Math.min(1.4, Math.max(0.6, Number(h) / Number(w))) : 0.75;
  const what = kind === 'album' ? ['Альбом', count].filter(Boolean).join(' · ') : (KINDS.get(kind) ?? 'Публикация');
  return html`<div class="m-locked" style="aspect-ratio:1/${shape}"><i>${icon('lock', 26)}</i>${what}<button class="btn small primary" data-act="unlock">Открыть за ${coins(message.price)}</button></div>`;
}

export const locked: Body = (frame) => {
  const { view, message, own } = frame;
  return {
    look: 'media',
    width: 260,
    content: html`${headBlock(frame)}${lockedHtml(message)}${message.text ? textBlock(frame) : metaHtml(view, message, own, 'over')}`,
  };
};
