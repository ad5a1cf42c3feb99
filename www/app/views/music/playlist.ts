/*
 * Shows one playlist and lets its author add tracks to it or delete it. Each load replaces
 * `playlist`, and the page title, the head, the rows and the play keys are all taken from that one
 * variable. Changes go to the service first, and the list is then loaded again rather than changed
 * in place.
 */
import type { MusicTrack, Playlist } from '#common/types';
import { trackRows } from '#components/tracks';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, html } from '#kit/html';
import { page } from '#kit/pages';
import { type RemoteList, remoteList } from '#kit/remotelist';
import { actionSheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { key, listHead, playActs, playKeys, playlistTile } from './heads';
import { tracksCount } from './library';
import { menuButton, offerTrackMenu } from './trackmenu';
import './music.css';

/** So many tracks are offered in the sheet. */
const MOST = 40;

/**
 * Resolves to true only when a track was added, which tells the caller to load the list again.
 * Tracks already in the playlist are left out of the offer: with 1 and 2 in it and 1, 2 and 3 in
 * the user's music, only 3 is offered.
 */
async function addTrack({ id, tracks = [] }: Playlist): Promise<boolean> {
  const there = new Set(tracks.map((track) => track.id));
  const others = (await api.get('/api/music', { as: answers.tracks })).filter((track) => !there.has(track.id));
  if (!others.length) {
    toast('Все треки уже в плейлисте');
    return false;
  }
  const picked = await actionSheet<number>(
    others.slice(0, MOST).map(({ id, title, artist }) => ({ label: title, sub: artist, icon: 'music', value: id })),
    'Добавить трек',
  );
  // Null means that nothing was chosen.
  if (picked !== null) await api.post(`/api/playlists/${id}/tracks`, { track_id: picked });
  return picked !== null;
}

/** Opens a playlist. Its author can edit it there. */
export function openPlaylist(id: number, own: boolean): void {
  const { el, signal, close } = page({ title: 'Плейлист', body: html`<div class="page-body"></div>` });
  const body = $('.page-body', el)!;
  let playlist: Playlist;
  // Before the first answer `playlist` is undefined, so callers get an empty list until then.
  const tracks = () => playlist?.tracks ?? [];
  const list: RemoteList<MusicTrack> = remoteList(body, {
    async load() {
      // Must be set before the tracks are returned, as the head reads its title and count from it.
      playlist = await api.get(`/api/playlists/${id}`, { as: answers.playlist, signal });
      $('.title', el)!.textContent = el.ariaLabel = playlist.title;
      return tracks();
    },
    // The keys for adding and deleting are drawn only when the playlist is the user's own.
    head: () => html`
      ${listHead(playlistTile(playlist, 56), playlist.title, tracksCount(tracks().length))}
      ${playKeys(own && html`${key('add', 'plus', 'Добавить трек')}${key('remove', 'trash', 'Удалить плейлист')}`)}`,
    ...trackRows(body, tracks, {
      end: menuButton,
      acts: { more: (track) => offerTrackMenu(track, { own, playlist: id, reload: () => list.reload() }) },
      pauses: true,
      signal,
    }),
    empty: emptyState('queue', 'Плейлист пуст'),
  });
  onActs(body, {
    ...playActs(tracks),
    add: () => addTrack(playlist).then((added) => (added ? list.reload() : undefined)),
    async remove() {
      if (!(await confirmDlg('Удалить плейлист?', playlist.title, 'Удалить', true))) return;
      // The page closes only after the service has deleted the playlist. If the request fails, the
      // error is shown and the page stays open.
      await api.del(`/api/playlists/${id}`).then(() => close(), showError);
    },
  });
}
