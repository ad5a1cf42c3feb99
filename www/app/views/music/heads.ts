import type { MusicTrack, Playlist } from '#common/types';
import { playTracks, toTrack } from '#components/tracks';
import { artBg } from '#kit/art';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { player } from '#media/player/player';

/** The play buttons above a list of tracks. */
export const playKeys = (more?: Html | false): Html => html`
  <div class="music-keys">
    <button type="button" class="btn primary" data-act="play">${icon('play', 18)}Слушать</button>
    <button type="button" class="icon-btn fill" data-act="shuffle" aria-label="Вперемешку" title="Вперемешку">${icon('shuffle', 20)}</button>${more}
  </div>`;

export const playActs = (tracks: () => readonly MusicTrack[]) => ({
  play: () => playTracks(tracks()),
  shuffle: () => tracks().length && player.shuffle(tracks().map(toTrack)),
});

/** An icon button beside the play buttons. */
export const key = (act: string, name: IconName, label: string): Html =>
  html`<button type="button" class="icon-btn fill" data-act="${act}" aria-label="${label}" title="${label}">${icon(name, 20)}</button>`;

/** A square cover with an icon or letter. Its colours depend on the seed. */
export const tile = (seed: string, content: Html | string): Html =>
  html`<span class="ca" aria-hidden="true" style="background:${artBg(seed)}">${content}</span>`;

export const playlistTile = ({ id, title }: Playlist, size: number): Html => tile(`pl${id}${title}`, icon('queue', size));

/** The head of a list of tracks: cover, title and facts. */
export const listHead = (picture: Html, title: string, facts: string, round = false): Html => html`
  <div class="music-head${round && ' round'}">${picture}<div class="grow"><h2>${title}</h2><p>${facts}</p></div></div>`;
