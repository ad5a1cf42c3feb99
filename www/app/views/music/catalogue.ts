/*
 * Draws the tab of public tracks and returns the handles with which its page refreshes it. The
 * query is read from `view` at the time of loading, so the page must update it before calling
 * `search`.
 */
import { quoted } from '#common/format';
import type { MusicTrack } from '#common/types';
import { trackRows } from '#components/tracks';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { html } from '#kit/html';
import { type RemoteList, remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { addButton, addedToMusic, adding } from './adding';
import type { MusicView, Part } from './page';

/** The tab with all public tracks, filtered by the search. */
export function drawCatalogue(view: MusicView, pane: HTMLElement, signal: AbortSignal): Part {
  // The first function runs after a track was copied, the second when it was in the user's music
  // already and no request is needed.
  const add = adding(
    () => {
      haptic(10);
      addedToMusic();
    },
    () => toast('Уже в вашей музыке'),
  );
  const list: RemoteList<MusicTrack> = remoteList(pane, {
    load: () => api.get(`/api/music/all?q=${encodeURIComponent(view.query)}`, { as: answers.tracks, signal }),
    head: (items) =>
      items.length ? html`<h2 class="section">${view.query ? `Найдено по ${quoted(view.query)}` : 'Популярное в Vantiro'}</h2>` : null,
    ...trackRows(pane, () => list.items, { end: addButton, acts: { add }, signal }),
    empty: emptyState('search', 'Ничего не найдено', 'Попробуйте другой запрос'),
  });
  return {
    reload: list.reload,
    search() {
      // A new query makes the old results wrong, so they are dropped first; a plain `reload` skips
      // this step.
      list.forget();
      void list.reload();
    },
  };
}
