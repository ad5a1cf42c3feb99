/*
 * Draws the start tab of the user's own music: a greeting, the card of the current track,
 * shortcuts, and reels of tracks and artists. One request brings the lists, and an answer that
 * differs from the last one redraws the whole pane, while an equal one leaves it alone. Changes of
 * the player take another path: they touch only the card's place, and the page is held still
 * around it. The click handlers read the answer that was drawn last, so the indexes on the buttons
 * fit its lists.
 */
import { firstWord } from '#common/format';
import type { MusicArtist, MusicHome, MusicTrack } from '#common/types';
import { drawPlay, equaliser, playTracks, trackList } from '#components/tracks';
import { mediaUrl } from '#core/address';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { cover } from '#kit/art';
import { $, $$, each, fill, type Html, html, none } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { remote } from '#kit/remote';
import type { Tint } from '#kit/rows';
import { emptyState } from '#kit/states';
import { keepStill } from '#kit/steady';
import { rollSideways } from '#kit/strip';
import { haptic } from '#kit/touch';
import { player } from '#media/player/player';
import { type PlayerTrack, trackKey } from '#media/player/track';
import { addButton, addedToMusic, adding } from './adding';
import { artistLetter, openArtist } from './artist';
import { openFull } from './full';
import { tile } from './heads';
import { tracksCount } from './library';
import { openLiked } from './liked';
import type { MusicView, Part } from './page';
import { playWave } from './wave';

/** So many tracks of the chart are shown. The play button plays all. */
const CHART = 10;

export function greeting(hour: number, name?: string): string {
  // The limits go up and the first match wins, so each case starts where the one before it ends: 4
  // is still night, 5 is morning, 12 and 17 are day, 18 is evening. An empty name gives the same
  // greeting as no name.
  const words = hour < 5 ? 'Доброй ночи' : hour < 12 ? 'Доброе утро' : hour < 18 ? 'Добрый день' : 'Добрый вечер';
  return `${words}${name ? `, ${firstWord(name)}` : ''} 👋`;
}

/**
 * Built once, because nothing in it depends on the answer; `homeHtml` puts it into each redraw.
 */
const wave = html`
  <button type="button" class="music-wave" data-act="wave">
    <span class="audio-eq" aria-hidden="true">${Array.from({ length: 14 }, () => html`<i></i>`)}</span>
    <span class="music-orb" aria-hidden="true"><i></i><i></i><i></i><b>${icon('play', 38)}</b></span>
    <b>Моя волна</b><span>Бесконечный поток под ваш вкус — нажмите и слушайте</span>
  </button>`;

const nowCard = (track: PlayerTrack): Html => html`
  <div class="music-now">
    <button type="button" class="item-main" data-act="full">${cover(track, { over: equaliser })}
      <span class="grow"><small>Сейчас играет</small><b class="name">${track.title}</b><span class="name by">${track.performer}</span></span>
    </button>
    <button type="button" class="icon-btn fill" data-act="toggle"></button>
  </div>`;

/** Updates the card of the current track. */
function drawNow(place: HTMLElement): void {
  const { current, playing } = player;
  // The key kept on the place tells whose card is there, and an empty one means no card.
  // `homeHtml` draws the place with an empty key, so a fresh place gets its card at the first
  // call, and without a track nothing is filled.
  const key = current ? trackKey(current) : '';
  // Play and pause keep the same key, so the card and its buttons stay in the page and only the
  // class and the button's sign are updated.
  if (place.dataset.now !== key) fill(place, current ? nowCard(current) : none);
  place.dataset.now = key;
  place.classList.toggle('paused', !playing);
  // Must come after the fill: `nowCard` leaves this button empty, and without a track there is no
  // button at all.
  if (current) drawPlay($('[data-act="toggle"]', place)!, playing, 22);
}

const quick = (act: string, name: IconName, tint: Tint, label: string, sub: string): Html => html`
  <button type="button" class="item" data-act="${act}"><span class="tile ${tint}">${icon(name, 20)}</span><span class="grow">${label}<small>${sub}</small></span></button>`;

const playMark = html`<i class="music-play">${icon('play', 18)}</i>`;

/**
 * An empty list gives false, so its heading isn't drawn either. `data-i` is the index in `tracks`,
 * and the handler of `act` must play the same list: a tap on the third button stands for index 2.
 */
const reel = (title: string, act: string, tracks: readonly MusicTrack[]): Html | false =>
  tracks.length > 0 &&
  html`<h2 class="section">${title}</h2>
    <div class="music-reel">${each(tracks, (track, i) => html`<button type="button" data-act="${act}" data-i="${i}">${cover(track, { letter: true, over: playMark })}<span class="name">${track.title}</span><small class="name">${track.artist || '—'}</small></button>`)}</div>`;

/**
 * `cover` is the artist's own picture here and hides the imported function of that name. The name
 * on the button is what the `artist` act later opens the artist by.
 */
const artistTile = ({ name, cover, tracks }: MusicArtist): Html => html`
  <button type="button" data-act="artist" data-name="${name}">
    ${tile(`artist|${name}`, cover ? html`<img src="${mediaUrl(cover)}" alt="" loading="lazy">` : artistLetter(name))}
    <span class="name">${name}</span><small>${tracksCount(tracks)}</small>
  </button>`;

/**
 * The chart's list and the place of the current track are drawn empty; `drawHome` fills them once
 * this markup is in the pane.
 */
const homeHtml = ({ recent, chart, fresh, liked, artists, total }: MusicHome): Html => html`
  <h2 class="music-hi">${greeting(new Date().getHours(), state.me?.name)}</h2>
  ${wave}<div data-now=""></div>
  <div class="music-quick">
    ${quick('liked', 'heart', 'pink', 'Мне нравится', tracksCount(liked.length))}
    ${quick('tracks', 'musicFill', 'violet', 'Моя музыка', 'Все треки')}
    ${quick('lists', 'queue', 'cyan', 'Плейлисты', 'Подборки')}
    ${quick('upload', 'upload', 'green', 'Загрузить', 'Свои треки')}
  </div>
  ${reel('Недавно слушали', 'recent', recent)}
  ${chart.length > 0 && html`<h2 class="section">Чарт Vantiro<small>за неделю</small></h2><div class="list music-chart"></div>`}
  ${reel('Новинки', 'fresh', fresh)}
  ${artists.length > 0 && html`<h2 class="section">Исполнители</h2><div class="music-reel round">${each(artists, artistTile)}</div>`}
  ${
    total
      ? html`<p class="music-total">В каталоге ${tracksCount(total)}</p>`
      : emptyState('musicFill', 'Каталог пока пуст', 'Загрузите свои треки — они появятся в каталоге Vantiro')
  }`;

/** The start tab: the endless mix, recently played tracks, and the chart. */
export function drawHome(view: MusicView, pane: HTMLElement, signal: AbortSignal): Part {
  // Set at the first draw. The handlers below use it without a check, because the buttons that
  // need it are drawn from it.
  let home: MusicHome;
  let drawn = '';
  let pressed: Element | null = null;
  // Capturing at the document sees the press before a handler further down can stop the event.
  document.addEventListener('pointerdown', ({ target }) => (pressed = target as Element), { signal, capture: true });
  /**
   * Draws the card of the current track. When it appears or disappears, the page scrolls by its height: the button that
   * the user has pressed last stays under the finger for the next tap.
   */
  const follow = () => {
    const place = $('[data-now]', pane);
    if (!place) return;
    // The pressed button counts only if it is still in the pane and outside the card. After a
    // press elsewhere, or on a button that a redraw has removed, just the element after the card
    // is left to hold on to.
    const aimed = pressed && pane.contains(pressed) && !place.contains(pressed) ? pressed : null;
    const rest = keepStill([aimed, place.nextElementSibling], () => drawNow(place));
    // A rest of -1 or less becomes extra height of the place: a height of 0 and a rest of -72 give
    // 72px. A fraction such as -0.4 is ignored.
    if (rest <= -1) place.style.minHeight = `${place.offsetHeight - rest}px`;
  };
  const part = remote(pane, {
    load: () => api.get('/api/music/home', { as: answers.musicHome, signal }),
    draw(answer) {
      // The whole answer is compared as text, so a change in any field, such as one more liked
      // track, leads to a redraw.
      const news = JSON.stringify(answer);
      // A redraw would reset the scroll positions.
      if (news === drawn) return;
      drawn = news;
      home = answer;
      fill(pane, homeHtml(home));
      $$('.music-reel', pane).forEach(rollSideways);
      const chart = $('.music-chart', pane);
      const add = adding(addedToMusic);
      // There is no list to fill when the chart is empty.
      if (chart) trackList(chart, { places: true, end: addButton, acts: { add }, signal }).show(home.chart.slice(0, CHART), home.chart);
      // The fill has just replaced the card's place, so the card is drawn here and doesn't wait
      // for the next change of the player.
      drawNow($('[data-now]', pane)!);
    },
    waits: html`<div class="remote-end"><span class="spin"></span></div>`,
    signal,
  });
  bus.on('player:change', follow, { signal });
  // A like changes the tracks and the count behind "Мне нравится", which come with the answer.
  for (const event of ['track:liked', 'resync'] as const) bus.on(event, () => void part.reload(), { signal });
  onActs(pane, {
    wave(card) {
      haptic(10);
      void busy(card, playWave);
    },
    full: openFull,
    toggle: () => player.toggle(),
    // Hands over the tracks of the last answer, so that page opens without a request.
    liked: () => openLiked(home.liked),
    tracks: () => view.show('tracks'),
    lists: () => view.show('lists'),
    upload: view.upload,
    // Attributes hold text, so the index is turned into a number first.
    recent: ({ dataset }) => playTracks(home.recent, Number(dataset.i)),
    fresh: ({ dataset }) => playTracks(home.fresh, Number(dataset.i)),
    artist: ({ dataset }) => openArtist(dataset.name!),
  });
  return part;
}
