/*
 * Opens a page with the liked tracks that the caller hands over; it requests nothing itself. The
 * rows and the play keys work on that same array.
 */
import type { MusicTrack } from '#common/types';
import { trackList } from '#components/tracks';
import { onActs } from '#kit/actions';
import { $, html } from '#kit/html';
import { page } from '#kit/pages';
import { emptyState } from '#kit/states';
import { playActs, playKeys } from './heads';
import './music.css';

export function openLiked(tracks: readonly MusicTrack[]): void {
  const content = tracks.length
    ? html`${playKeys()}<div class="list"></div>`
    : emptyState('heart', 'Пока пусто', 'Нажимайте ❤️ в плеере, чтобы собирать любимые треки');
  const { el, signal } = page({ title: 'Мне нравится', body: html`<div class="page-body">${content}</div>` });
  const rows = $('.list', el);
  // With no tracks the body holds only the empty state, so there is no list to fill.
  if (rows) trackList(rows, { signal }).show(tracks);
  onActs(
    el,
    playActs(() => tracks),
  );
}
