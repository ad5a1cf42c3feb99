/*
 * Lists all tracks of the user or of another owner, with a head, play keys and a menu for each
 * track. `all` keeps the whole answer, and the list shows only what `found` lets through. A search
 * therefore needs no request, while a reload fetches `all` again and filters it by the words that
 * are still typed.
 */
import { folded } from '#common/messages/plaintext';
import type { MusicTrack } from '#common/types';
import { trackRows } from '#components/tracks';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { onActs } from '#kit/actions';
import { cover } from '#kit/art';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { type RemoteList, remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { key, listHead, playActs, playKeys, tile } from './heads';
import { tracksCount } from './library';
import type { MusicView, Part } from './page';
import { menuButton, offerTrackMenu } from './trackmenu';

function factsOf(tracks: readonly MusicTrack[]): string {
  // Durations are summed in seconds and rounded once at the end: 200 and 220 give 7 minutes. A sum
  // under 30 seconds rounds to 0, and the minutes are left out.
  const minutes = Math.round(tracks.reduce((sum, { duration }) => sum + duration, 0) / 60);
  return tracksCount(tracks.length) + (minutes ? ` · ${minutes} мин` : '');
}

/**
 * The picture of four covers needs four tracks; with fewer, one tile with an icon stands in.
 */
const pictureOf = (tracks: readonly MusicTrack[]) =>
  tracks.length < 4
    ? tile('vantiro-music', icon('musicFill', 56))
    : html`<span class="ca music-four">${tracks.slice(0, 4).map((track) => cover(track, { letter: true }))}</span>`;

/** All tracks of a person. The search filters them on the device. */
export function drawTracks(view: MusicView, pane: HTMLElement, signal: AbortSignal): Part {
  const own = !view.owner;
  let all: readonly MusicTrack[] = [];
  const found = () => {
    // The words and the tracks are folded in the same way, or they wouldn't match. Title and
    // artist are joined, so words may run from the end of one into the start of the other.
    const words = folded(view.query);
    return all.filter(({ title, artist }) => folded(`${title} ${artist}`).includes(words));
  };
  const empty = () => {
    // Comes first: if there are tracks, an empty list means that the search has found none,
    // whoever owns them.
    if (all.length) return emptyState('search', 'Ничего не найдено', 'Попробуйте другой запрос');
    if (!own) return emptyState('musicFill', 'Здесь пока тихо', 'Пользователь ещё не добавил музыку');
    const button = html`<button type="button" class="btn primary" data-act="upload">${icon('plus', 18)}Добавить музыку</button>`;
    return emptyState('musicFill', 'Здесь пока тихо', 'Загрузите любимые треки — они будут на всех устройствах', button);
  };
  const list: RemoteList<MusicTrack> = remoteList(pane, {
    async load() {
      // Set before `found` runs, which filters this new answer.
      all = await api.get(`/api/music${own ? '' : `?user_id=${view.owner}`}`, { as: answers.tracks, signal });
      return found();
    },
    // Picture, count and minutes describe all tracks, not just the found ones.
    head: () => html`
      ${listHead(pictureOf(all), own ? 'Моя музыка' : 'Музыка', factsOf(all))}
      ${all.length > 0 && playKeys(own && key('upload', 'plus', 'Загрузить'))}`,
    ...trackRows(pane, () => all, {
      end: menuButton,
      acts: { more: (track) => offerTrackMenu(track, { own, reload: () => list.reload() }) },
      pauses: true,
      signal,
    }),
    empty,
  });
  // The play keys also work on all tracks, even while a search hides some of them.
  onActs(pane, { ...playActs(() => all), upload: view.upload });
  return { reload: list.reload, search: () => list.show(found()) };
}
