/*
 * Shows an artist's tracks under a head with the number of tracks and listeners. One answer brings
 * both: `load` returns the tracks to the list and leaves the listeners in a variable, from which
 * `head` reads them.
 */
import { pluralForm } from '#common/format';
import { fmt } from '#common/money';
import type { ArtistTracks, MusicTrack } from '#common/types';
import { trackRows } from '#components/tracks';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { number, record } from '#core/records';
import { onActs } from '#kit/actions';
import { firstCharacter } from '#kit/avatar';
import { $, html, none } from '#kit/html';
import { page } from '#kit/pages';
import { type RemoteList, remoteList } from '#kit/remotelist';
import { toast } from '#kit/toast';
import { addButton, adding } from './adding';
import { listHead, playActs, playKeys, tile } from './heads';
import { tracksCount } from './library';
import './music.css';

const answer = record<ArtistTracks>({ tracks: answers.tracks, listeners: number }, ['tracks'], { listeners: 0 });

/**
 * Falls back to "?" for a name without a first character, so the round tile is never blank.
 */
export const artistLetter = (name: string): string => (firstCharacter(name) || '?').toUpperCase();

/** The page with all tracks of an artist, whoever has uploaded them. */
export function openArtist(name: string): void {
  const { el, signal } = page({ title: name, body: html`<div class="page-body"></div>` });
  const body = $('.page-body', el)!;
  // Set by `load` before it returns, so the head drawn from those tracks has the matching number.
  let listeners = 0;
  // The type is written out because the list's own options refer to `list`. They do so through
  // functions, which run once it exists.
  const list: RemoteList<MusicTrack> = remoteList(body, {
    async load() {
      // Encoding keeps a name such as "A&B" in one piece; a bare "&" would end the parameter after
      // "A".
      const found = await api.get(`/api/music/artist?name=${encodeURIComponent(name)}`, { as: answer, signal });
      listeners = found.listeners;
      return found.tracks;
    },
    head(tracks) {
      const heard = `${fmt(listeners)} ${pluralForm(listeners, 'слушатель', 'слушателя', 'слушателей')}`;
      return html`${listHead(tile(`artist|${name}`, artistLetter(name)), name, `${tracksCount(tracks.length)} · ${heard}`, true)}${playKeys()}`;
    },
    ...trackRows(body, () => list.items, { end: addButton, acts: { add: adding(() => toast('Добавлено 🎵')) }, signal }),
    empty: none,
  });
  onActs(
    body,
    playActs(() => list.items),
  );
}
