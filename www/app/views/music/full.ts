/*
 * Shows the full-screen player and turns taps, slider moves and swipes into calls on `player`.
 * Control runs in a circle: a button changes the player, the player reports it on the bus, and
 * `draw` reads the whole state again. Time events take the shorter way through `drawTime`. All
 * subscriptions end with the panel's signal. The state kept here is small: whether the panel is
 * open, which track is drawn and whether the slider is held.
 */
import { dur } from '#common/format';
import { drawPlay } from '#components/tracks';
import { bus } from '#core/bus';
import { onActs } from '#kit/actions';
import { artBg, cover, trackSeed } from '#kit/art';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openPanel } from '#kit/panel';
import { pointOf } from '#kit/scale';
import { toast } from '#kit/toast';
import { player } from '#media/player/player';
import { trackKey } from '#media/player/track';
import { isLiked, like, offerMore, share } from './acts';
import { drawQueue, queueHtml } from './queue';
import { openArtist } from './screens';
import './player.css';

const VIZ = 28;

/** The bars aren't connected to the sound: each has a period of its own. */
const bars = Array.from({ length: VIZ }, (_, i) => {
  // Periods run from 0.7 to 1.29 s. Bar 1 gets 0.7 + 0.53 = 1.23 s and a delay of -0.37 s; the
  // negative delay starts it in the middle of its movement, so the bars don't set off together.
  const length = 0.7 + ((i * 53) % 60) / 100;
  return html`<i style="animation-duration:${length}s;animation-delay:-${((i * 137) % 100) / 100}s"></i>`;
});

const playerHtml = () => html`
  <section class="audio" data-theme="dark" aria-label="Плеер">
    <div class="audio-art"></div>
    <header class="audio-head">
      <button class="icon-btn" data-act="close" aria-label="Свернуть">${icon('down', 28)}</button>
      <span data-source></span>
      <button class="icon-btn" data-act="more" aria-label="Ещё">${icon('moreH', 24)}</button>
    </header>
    <div class="audio-stage"></div>
    <div class="audio-deck">
      <div class="audio-viz" aria-hidden="true">${bars}</div>
      <div class="audio-track">
        <div class="grow"><h2 class="name"></h2><button class="name" data-act="artist"></button></div>
        <button class="icon-btn" data-act="like" aria-label="Мне нравится"></button>
      </div>
      <div class="audio-seek">
        <input type="range" class="slider" min="0" max="1" step="any" aria-label="Перемотка">
        <div><span data-time></span><span data-left></span></div>
      </div>
      <div class="audio-keys">
        <button class="icon-btn" data-act="shuffle" aria-label="Перемешать">${icon('shuffle', 24)}</button>
        <button class="icon-btn" data-act="prev" aria-label="Предыдущий">${icon('skipPrev', 38)}</button>
        <button class="icon-btn audio-go" data-act="toggle"></button>
        <button class="icon-btn" data-act="next" aria-label="Следующий">${icon('skipNext', 38)}</button>
        <button class="icon-btn" data-act="repeat" aria-label="Повтор"></button>
      </div>
      <div class="audio-foot">
        <button class="btn" data-act="queue">${icon('queue', 20)}Очередь</button>
        <button class="btn" data-act="share">${icon('share', 20)}Поделиться</button>
      </div>
    </div>
    ${queueHtml}
  </section>`;

/**
 * Lives outside `openFull` so that a second call, say from a double tap on the bar, doesn't stack
 * another panel. `onClose` must reset it, or the player could not be opened again.
 */
let open = false;

/** Opens the player over the whole application. */
export function openFull(): void {
  if (open || !player.current) return;
  const el = h(playerHtml());
  // The assertion relies on the template: a selector passed here has to match something in
  // `playerHtml` or the queue's markup.
  const part = <E extends HTMLElement = HTMLElement>(selector: string) => $<E>(selector, el)!;
  const { close, signal } = openPanel(el, {
    whole: true,
    leave: 350,
    // With the queue open, a step back closes only that.
    onBack() {
      // `inert` is the one record of whether the queue is closed. False leaves the step back to
      // the panel.
      if (queue.inert) return false;
      showQueue(false);
      return true;
    },
    onClose() {
      open = false;
    },
  });
  open = true;

  const queue = part('.audio-queue');
  const slider = part<HTMLInputElement>('.slider');
  let shown = '';
  /** A finger holds the slider. The track seeks when it is released. */
  let held = false;

  // Takes a share of the track from 0 to 1, by default the real position; a drag passes the
  // slider's value as a preview. For a track of 240 s, 0.25 shows 60 s played and 180 s left.
  const drawTime = (at = player.progress) => {
    const time = at * player.total;
    slider.value = String(at);
    slider.style.setProperty('--v', `${at * 100}%`);
    slider.ariaValueText = dur(time);
    part('[data-time]').textContent = dur(time);
    // The position can run slightly past the known total, and the remaining time must not go below
    // zero.
    part('[data-left]').textContent = `-${dur(Math.max(0, player.total - time))}`;
  };

  const draw = () => {
    const { current: track, playing, loading, repeat } = player;
    // The track is gone once the player has been stopped, and there is nothing left to show.
    if (!track) return close();
    const key = trackKey(track);
    // `draw` also runs on pause, repeat or a like. Filling the covers each time would put new
    // elements in place of the same pictures.
    if (key !== shown) {
      shown = key;
      const ground = part('.audio-art');
      ground.style.background = artBg(trackSeed(track));
      // Without a cover picture the ground keeps just the background colours set above.
      fill(ground, track.cover ? html`${cover(track)}${cover(track)}` : html``);
      fill(
        part('.audio-stage'),
        html`<span class="audio-disc"><i>${cover(track)}</i></span>${cover(track, { letter: true, cls: 'audio-new' })}`,
      );
    }
    part('.audio-stage').classList.toggle('playing', playing);
    el.classList.toggle('paused', !playing);
    el.classList.toggle('loading', loading);
    // An endless queue has no meaningful length, so its name stands in place of "3 из 12".
    fill(
      part('[data-source]'),
      player.endless ? html`<i class="audio-dot"></i>Моя волна` : html`${player.queue.index + 1} из ${player.queue.list.length}`,
    );
    part('h2').textContent = track.title;
    const artist = part<HTMLButtonElement>('[data-act="artist"]');
    artist.textContent = track.performer || 'Неизвестный исполнитель';
    artist.disabled = !track.performer;
    const heart = part('[data-act="like"]');
    // Asks `isLiked` and not the track, so that a tap shows before the server has answered.
    const liked = isLiked(track);
    fill(heart, icon(liked ? 'heartFill' : 'heart', 28));
    heart.classList.toggle('on', liked);
    heart.ariaPressed = String(liked);
    drawPlay(part('.audio-go'), playing, 38);
    const mix = part('[data-act="shuffle"]');
    mix.classList.toggle('on', player.queue.isShuffled);
    mix.ariaPressed = String(player.queue.isShuffled);
    const again = part('[data-act="repeat"]');
    again.classList.toggle('on', repeat);
    again.ariaPressed = String(repeat);
    fill(again, icon(repeat ? 'repeatOne' : 'repeat', 24));
    part('[data-act="share"]').hidden = !!track.secret;
    // A closed queue is left alone here; `showQueue` draws it afresh on opening.
    if (!queue.inert) drawQueue(queue);
    // Playback goes on during a drag, and moving the slider to the real position would pull it
    // from under the finger.
    if (!held) drawTime();
  };

  const showQueue = (on: boolean) => {
    queue.inert = !on;
    queue.classList.toggle('show', on);
    if (on) drawQueue(queue);
  };
  const toArtist = () => {
    const { performer } = player.current ?? {};
    if (!performer) return;
    // The panel covers the whole application, so it has to go before the artist's page opens. The
    // performer was read beforehand.
    close();
    void openArtist(performer);
  };

  onActs(el, {
    close,
    toggle: () => player.toggle(),
    next: () => void player.next(),
    prev: () => player.prev(),
    shuffle: () => toast(player.toggleShuffle() ? 'Перемешано' : 'Обычный порядок'),
    repeat() {
      player.setRepeat(!player.repeat);
      toast(player.repeat ? 'Повтор трека' : 'Повтор выключен');
    },
    // Toggles: a closed queue is inert, and that same value asks to show it.
    queue: () => showQueue(queue.inert),
    hideQueue: () => showQueue(false),
    // The row carries its index in the queue as text in `data-i`.
    pick: (row) => player.playAt(Number(row.dataset.i)),
    artist: toArtist,
    share,
    // `draw` is passed on so that the heart follows the wish at once and goes back if it fails.
    like: () => like(draw),
    more: () => offerMore({ toArtist, showQueue: () => showQueue(true) }),
  });
  slider.addEventListener('input', () => {
    // Set on the first movement, which stops time events from drawing until `letGo`.
    held = true;
    drawTime(Number(slider.value));
  });
  const letGo = () => {
    // Several release events can follow one drag. The first one seeks and clears `held`, so the
    // others do nothing.
    if (held) player.seek(Number(slider.value));
    held = false;
  };
  // `pointercancel` and `touchcancel`: the browser has taken the gesture over, which also releases the slider.
  for (const event of ['change', 'pointercancel', 'touchcancel']) slider.addEventListener(event, letGo);
  onSwipe(part('.audio-stage'), close);
  // Without the signal, a closed panel would go on drawing into removed elements.
  bus.on('player:change', draw, { signal });
  bus.on('track:liked', draw, { signal });
  bus.on('player:time', () => !held && drawTime(), { signal });
  // The bus reports only later changes, so the current state is drawn once by hand.
  draw();
}

/** A swipe down closes the player, sideways it changes the track. */
function onSwipe(stage: HTMLElement, close: () => void): void {
  // Shared by the two listeners: the start of the touch, against which its end is measured.
  let from = { x: 0, y: 0 };
  stage.addEventListener(
    'touchstart',
    (event) => {
      from = pointOf(event);
    },
    { passive: true },
  );
  stage.addEventListener('touchend', (event) => {
    const { x, y } = pointOf(event);
    const [right, down] = [x - from.x, y - from.y];
    // Down is tested first and must outweigh the sideways part. A move of 40 right and 120 down
    // closes; 100 left and 95 down goes to the next track. Shorter moves, such as a tap, do
    // nothing.
    if (down > 90 && down > Math.abs(right)) close();
    else if (right < -70) void player.next();
    else if (right > 70) player.prev();
  });
}
