/*
 * Loads a person's music and draws it as a card for their profile. `musicOf` fetches the data and
 * `musicCard` turns it into an element whose play button mirrors the shared player. The caller's
 * signal ends both the request and the listening to the player.
 */
import type { Face, UserMusic } from '#common/types';
import { userMusic } from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { isMe } from '#core/state';
import { onActs } from '#kit/actions';
import { $, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { player } from '#media/player/player';
import { openMusic } from '#screens';
import { drawPlay, equaliser, playTracks } from './tracks';
import './musiccard.css';

const line = (picture: Html, caption: string, title: string, artist: string): Html => html`
  <div class="item">${picture}<span class="grow"><small>${caption}</small><b class="name">${title}</b><small class="name">${artist}</small></span></div>`;

/**
 * Every failure, an aborted request included, becomes null, for which `musicCard` draws nothing.
 */
export const musicOf = (id: number, signal: AbortSignal): Promise<UserMusic | null> =>
  api.get(`/api/users/${id}/music`, { as: userMusic, signal }).catch(() => null);

/** The music in a profile: what the person listens to, their own track, and a link to all of it. Null when there is none. */
export function musicCard(user: Face, music: UserMusic | null, signal: AbortSignal): HTMLElement | null {
  // The signal may have been aborted while the music was loading; a card for it would be of no
  // use.
  if (!music || signal.aborted) return null;
  const { profile_track: track, now_playing: now, count } = music;
  if (!track && !now && !count) return null;
  const own = isMe(user);
  const card = h(html`
    <div class="list music-card">
      ${now && line(html`<span class="music-live">${equaliser}</span>`, 'Сейчас слушает', now.title, now.artist)}
      ${track && line(html`<button type="button" class="icon-btn fill" data-act="play"></button>`, 'Музыка профиля', track.title, track.artist)}
      ${
        count > 0 &&
        html`<button type="button" class="item" data-act="all"><span class="icon-btn">${icon('music', 18)}</span><span class="grow">${own ? 'Моя музыка' : 'Музыка'} · ${count}</span>${icon('chevron', 16)}</button>`
      }
    </div>`);

  // Compares track ids, so the button also shows as playing when the same track was started
  // elsewhere. Without a profile track it is false.
  const isCurrent = () => !!track && player.current?.trackId === track.id;
  const button = $('[data-act="play"]', card);
  // The button exists only with a profile track. The check lets this run on every player change
  // for cards without one.
  const draw = () => button && drawPlay(button, isCurrent() && player.playing, 20);
  // The markup leaves the button empty, so it needs this first drawing before any change of the
  // player.
  draw();
  bus.on('player:change', draw, { signal });
  onActs(card, {
    // A current track is paused or resumed where it stands; otherwise a list of just this track
    // starts. `track` is set here, because the button that calls this is drawn only with it.
    play: () => (isCurrent() ? player.toggle() : playTracks([track!])),
    all: () => openMusic(user),
  });
  return card;
}
