/*
 * Offers the menu of one track and carries out what was chosen. The value of each entry is the
 * function that does the work, so `offerTrackMenu` just calls it with the track and its place. The
 * functions let their errors through, and one catch at the end shows them. Those that change the
 * shown list also call the place's `reload`, after the service has answered.
 */
import { LENGTHS } from '#common/limits';
import type { MusicTrack } from '#common/types';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { showError } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { Named } from '#kit/rows';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { copyTrack, shareTrack } from './library';

export const menuButton = (_: MusicTrack, named: Named): Html =>
  html`<button type="button" class="icon-btn" data-act="more" ${named('Ещё')}>${icon('moreH', 20)}</button>`;

/** Where the track is listed: in the user's music or somebody else's, maybe in a playlist. */
interface TrackPlace {
  own: boolean;
  /**
   * Undefined when the list isn't a playlist, which decides between taking the track out and
   * deleting it.
   */
  playlist?: number;
  /** Loads the list again after a change. */
  reload(): unknown;
}

async function addToPlaylist({ id }: MusicTrack): Promise<void> {
  const lists = await api.get('/api/playlists', { as: answers.playlists });
  // An empty sheet would offer nothing, so a message tells where to make a playlist.
  if (!lists.length) return void toast('Сначала создайте плейлист во вкладке «Плейлисты»');
  const picked = await actionSheet<number>(
    lists.map((list) => ({ label: list.title, icon: 'music', value: list.id })),
    'В плейлист',
  );
  // Nothing was chosen, so nothing is sent and no message appears.
  if (picked === null) return;
  await api.post(`/api/playlists/${picked}/tracks`, { track_id: id });
  toast('Добавлено');
}

async function putIntoProfile({ id }: MusicTrack): Promise<void> {
  // The fixed key is shared by all tracks, because the profile holds one: two quick choices
  // concern the same setting.
  await inTurn('profile track', () => api.post('/api/me/profile-track', { track_id: id }));
  toast('Трек будет звучать в вашем профиле 🎵');
}

async function copy({ id }: MusicTrack): Promise<void> {
  await copyTrack(id);
  toast('Добавлено в вашу музыку');
}

/**
 * Asks for the title, then for the artist, and sends both in one request from the second dialog.
 * Leaving either dialog changes nothing, even if a new title was already typed.
 */
async function rename({ id, title, artist }: MusicTrack, { reload }: TrackPlace): Promise<void> {
  const name = await promptDlg('Название трека', title, 'Название', false, LENGTHS.track);
  if (name === null) return;
  const send = (by: string) => {
    // Only changed fields are sent: a new title with the same artist gives just `title`.
    const changed = { ...(name !== title && { title: name }), ...(by !== artist && { artist: by }) };
    // The key holds the track's id, so only changes to the same track share it.
    return inTurn(`track ${id}`, () => api.patch(`/api/music/${id}`, changed));
  };
  if ((await promptDlg('Исполнитель', artist, 'Исполнитель', false, LENGTHS.track, send)) !== null) reload();
}

/**
 * Offered only inside a playlist, so the address always has its id. The track stays in the user's
 * music.
 */
async function takeOut({ id }: MusicTrack, { playlist, reload }: TrackPlace): Promise<void> {
  await api.del(`/api/playlists/${playlist}/tracks/${id}`);
  reload();
}

/**
 * Deletes the track itself, so it is asked about first and isn't offered inside a playlist.
 */
async function remove({ id, title }: MusicTrack, { reload }: TrackPlace): Promise<void> {
  if (!(await confirmDlg('Удалить трек?', title, 'Удалить', true))) return;
  await api.del(`/api/music/${id}`);
  reload();
}

/** The menu of a track in a list. */
export async function offerTrackMenu(track: MusicTrack, place: TrackPlace): Promise<void> {
  // Somebody else's track can only be sent to a chat or copied. The user's own can also be put
  // into a playlist or the profile and renamed; the last entry takes it out of the playlist or,
  // outside one, deletes it.
  const { own, playlist } = place;
  const act = await actionSheet<(track: MusicTrack, place: TrackPlace) => unknown>(
    [
      own && { label: 'Добавить в плейлист', icon: 'plus', value: addToPlaylist },
      own && { label: 'Поставить в профиль', icon: 'user', value: putIntoProfile },
      { label: 'Отправить в чат', icon: 'send', value: () => shareTrack({ ...track, performer: track.artist }) },
      !own && { label: 'Добавить к себе', icon: 'plus', value: copy },
      own && { label: 'Переименовать', icon: 'edit', value: rename },
      own && !!playlist && { label: 'Убрать из плейлиста', icon: 'close', value: takeOut },
      own && !playlist && { label: 'Удалить', icon: 'trash', danger: true, value: remove },
    ],
    track.title,
  );
  try {
    // Without a choice there is nothing to call. The await must stay inside the try, or a failed
    // request would miss the catch.
    await act?.(track, place);
  } catch (error) {
    showError(error);
  }
}
