/*
 * Draws a message whose picture or video opens a single time, as a card instead of the media
 * itself. The flags worked out first decide between a button and a plain block, and between the
 * figure 1 and a check in the ring.
 */
import { dur } from '#common/format';
import { filesOf } from '#common/messages/content';
import { state } from '#core/state';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { isUnseen } from '#screens';
import { type Body, ending } from './frame';

const ring = html`<svg viewBox="0 0 44 44" aria-hidden="true"><circle cx="22" cy="22" r="19"/></svg>`;

/** A picture or video that can be opened a single time. */
export const once: Body = (frame) => {
  const { message, own, sender, head } = frame;
  const { viewed, viewed_by = [], duration, kind: named = message.type } = filesOf(message);
  const video = named === 'video';
  const broke = isUnseen(message.id);
  // The sender's card follows `viewed`, a reader's only their own id in `viewed_by`. While `broke`
  // holds, an id in that list doesn't count, so the reader's card stays a button.
  const seen = own ? viewed : viewed_by.includes(state.me?.id ?? 0) && !broke;
  const opens = !own && !seen && !message.pending;
  const kind = video ? 'Видео' : 'Фото';
  const line = seen ? 'Просмотрено' : own ? 'Не просмотрено' : 'Нажмите, чтобы открыть';
  const gone = !broke && (!!viewed || !!seen);
  const card = html`<span class="m-once" aria-hidden="true">${gone ? icon('check', 22) : 1}${ring}</span><span class="grow"><span class="name">${kind}<span class="unseen"> на один просмотр</span>${
    video && duration && ` · ${dur(Math.round(duration))}`
  }</span>${line}</span>`;
  return {
    content: html`${sender}${head}${
      opens
        ? html`<button class="m-card" data-act="once">${card}</button>`
        : html`<div class="${gone ? 'm-card spent' : 'm-card'}">${card}</div>`
    }${ending(frame)}`,
  };
};
