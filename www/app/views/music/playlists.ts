/*
 * Draws a grid of playlists, the user's own or those of `owner`, and opens the one that is tapped.
 * In the user's own grid the first tile makes a new playlist, so the empty state is needed only
 * for somebody else's. A new playlist appears by loading the grid again.
 */
import { LENGTHS } from '#common/limits';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { onActs } from '#kit/actions';
import { promptDlg } from '#kit/dialog';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { remote } from '#kit/remote';
import { emptyState } from '#kit/states';
import { playlistTile } from './heads';
import { tracksCount } from './library';
import type { MusicView, Part } from './page';
import { openPlaylist } from './playlist';

/** Somebody's playlists. The user's own also have a button for a new one. */
export function drawPlaylists({ owner }: MusicView, pane: HTMLElement, signal: AbortSignal): Part {
  const part = remote(pane, {
    // Without an owner the address has no `user_id`, and the answer is the user's own playlists.
    load: () => api.get(`/api/playlists${owner ? `?user_id=${owner}` : ''}`, { as: answers.playlists, signal }),
    draw: (lists) => html`
      <h2 class="section">Плейлисты</h2>
      <div class="music-grid">
        ${!owner && html`<button type="button" data-act="make"><span class="ca music-new">${icon('plus', 34)}</span><span class="name">Новый плейлист</span><small>Соберите свою подборку</small></button>`}
        ${lists.map(
          (list) =>
            html`<button type="button" data-act="open" data-id="${list.id}">${playlistTile(list, 40)}<span class="name">${list.title}</span><small>${tracksCount(list.count)}</small></button>`,
        )}
      </div>
      ${!!owner && !lists.length && emptyState('queue', 'Плейлистов нет')}`,
    signal,
  });
  // Kept outside `make`, so the same resender serves each opening of the dialog in this pane.
  const resend = resender();
  onActs(pane, {
    // The id comes back from the attribute as text. The second argument lets the playlist's page
    // offer editing.
    open: ({ dataset }) => openPlaylist(Number(dataset.id), !owner),
    async make() {
      // An empty title ends here without a request. The key that `resend` supplies is posted
      // together with the title.
      const send = async (title: string) => title && (await resend(title, (key) => api.post('/api/playlists', { title, key })));
      if (await promptDlg('Новый плейлист', '', 'Название', false, LENGTHS.playlist, send)) void part.reload();
    },
  });
  return part;
}
