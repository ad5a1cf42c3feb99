/*
 * Connects a `video` element with its controls and returns the object through which the viewer
 * drives it. `start` creates a new `AbortController`, binds the listeners to its signal and plays;
 * `end` aborts it, which removes the listeners and the hide timer together. `rest` and `destroy`
 * both begin with `end`, and after `rest` the player can be started again. Buttons, keys and taps
 * act on the video, whose events then repaint the position and the icons. Three classes carry
 * shared state: `bare` on the layer hides the controls, `held` marks a track being dragged, and
 * `lost` marks an error.
 */
import { mediaBlobUrl } from '#core/address';
import { after, ignore } from '#core/async';
import { onActs } from '#kit/actions';
import { toggleFullScreen } from '#kit/fullscreen';
import { $, type Html, h, html } from '#kit/html';
import { emptyState } from '#kit/states';
import { haptic } from '#kit/touch';
import { pauseSound } from '#media/sound';
import { playerHtml, showButtons, showJump, showTime } from './controls';
import type { ViewerItem } from './screens';
import { seekTrack } from './track';

const SPEEDS = [0.5, 1, 1.25, 1.5, 2];
const HIDE_MS = 3000;

export interface VideoPlayer {
  el: HTMLElement;
  /**
   * Binds the listeners and plays. Call `end` or `rest` before starting again, or the earlier
   * listeners stay bound beside the new ones.
   */
  start(): void;
  /** Pauses the video. */
  end(): void;
  /** Pauses the video and returns to its beginning. */
  rest(): void;
  /** Releases the file. */
  destroy(): void;
  /**
   * Shows hidden controls, or hides visible ones if the video is playing.
   */
  toggleUi(): void;
  /** Jumps by so many seconds; 0 plays or pauses. */
  doubleTap(seconds: number): void;
  key(event: KeyboardEvent): void;
}

/** A video with controls. While it plays, they hide together with the viewer's head. */
export function videoPlayer(item: ViewerItem, layer: HTMLElement): VideoPlayer {
  const el = h(playerHtml(item));
  const video = $<HTMLVideoElement>('video', el)!;
  const track = $('.player-track', el)!;
  // The address from the markup is remembered because `video.src` can later become a `blob:`
  // address.
  const source = video.src;
  let life = new AbortController();
  // Cancels the pending hide timer. It does nothing until there is one.
  let stay = () => {};

  // The duration is NaN before the metadata arrives and can be infinite; both fall back to the
  // item's own length. 0 means unknown, and callers check for it before they divide.
  const length = (): number => (Number.isFinite(video.duration) ? video.duration : (item.duration ?? 0));

  const showPlace = (part: number) => showTime(el, part, length());
  const showState = () => showButtons(el, video);
  const paint = () => {
    // During a drag the display follows the finger, and playback must not pull it back.
    if (track.classList.contains('held')) return;
    const whole = length();
    // The item's length can be shorter than the real one: at 43 seconds of 42, the part stays 1.
    showPlace(whole ? Math.min(1, video.currentTime / whole) : 0);
    const { buffered } = video;
    if (buffered.length && whole) el.style.setProperty('--b', String(Math.min(1, buffered.end(buffered.length - 1) / whole)));
  };

  // Shows the controls and starts the hide timer anew. With `hides` false, or while the video is
  // paused, they stay.
  const showUi = (hides = true) => {
    layer.classList.remove('bare');
    stay();
    if (!hides || video.paused) return;
    stay = after(HIDE_MS, () => track.classList.contains('held') || layer.classList.add('bare'), life.signal);
  };
  const play = () => {
    pauseSound();
    // `kit/mediafallback.ts` reads this: if it has to load the file in another way, the video plays afterwards.
    Object.assign(video, { __wantPlay: true });
    // The browser may refuse to play, for example without a user's action. The controls then stay
    // visible, so that the user can press the button.
    video.play().catch(() => showUi(false));
  };
  const pause = () => {
    Object.assign(video, { __wantPlay: false });
    video.pause();
  };
  const end = () => {
    // Aborting comes first, so the pause that follows no longer reaches the listeners. That is why
    // `rest` updates the buttons itself.
    life.abort();
    pause();
    if (document.fullscreenElement) void document.exitFullscreen().catch(ignore);
  };
  const toggle = () => {
    if (el.matches('.lost')) return;
    if (video.paused) play();
    else pause();
    showUi();
  };
  const goTo = (seconds: number) => {
    // Keeps the position inside the video: 10 seconds back from 3 gives 0. With an unknown length
    // it doesn't move.
    if (length()) video.currentTime = Math.min(length(), Math.max(0, seconds));
    paint();
    showUi();
  };
  const jump = (seconds: number) => goTo(video.currentTime + seconds);

  /** Shows an error in place of the video. Showing the slide again tries again. */
  const giveUp = (words: Html) => {
    // Ends the listeners before the message is added, so that later events of the video can't add
    // a second one.
    end();
    el.classList.add('lost');
    el.append(h(words));
  };
  const lost = () => giveUp(emptyState('video', 'Не удалось загрузить видео'));
  const unreadable = () => {
    const save = html`<button class="btn primary" data-act="save">Сохранить</button>`;
    giveUp(emptyState('video', 'Это видео здесь не открывается', 'Сохраните его и откройте в другой программе.', save));
  };

  const acts = {
    play: toggle,
    back: () => jump(-10),
    on: () => jump(10),
    speed(button: HTMLElement) {
      // After the last speed comes the first: 2 leads to 0.5. A rate that isn't in the list has
      // index -1 and also leads to 0.5.
      video.playbackRate = SPEEDS[(SPEEDS.indexOf(video.playbackRate) + 1) % SPEEDS.length];
      button.textContent = `${String(video.playbackRate).replace('.', ',')}×`;
      button.classList.toggle('on', video.playbackRate !== 1);
      showUi();
      haptic(6);
    },
    mute() {
      video.muted = !video.muted;
      showUi();
    },
    full: () => toggleFullScreen(el, video),
  };

  const bind = (signal: AbortSignal) => {
    const on = (events: string, run: (event: Event) => void) => {
      for (const event of events.split(' ')) video.addEventListener(event, run, { signal });
    };
    on('timeupdate progress loadedmetadata durationchange', paint);
    on('play pause volumechange', showState);
    document.addEventListener('fullscreenchange', showState, { signal });
    on('play', () => showUi());
    on('pause ended', () => showUi(false));
    on('waiting', () => el.classList.add('busy'));
    on('playing canplay', () => el.classList.remove('busy'));
    // A `blob:` address means that the whole file was loaded and still can't be played.
    on('error', () => (video.src.startsWith('blob:') ? unreadable() : void mediaBlobUrl(source).catch(lost)));
    // The browser can play the sound but not the picture.
    on('loadeddata', () => video.videoWidth || unreadable());
    let byMouse = false;
    el.addEventListener('pointerdown', ({ pointerType }) => (byMouse = pointerType === 'mouse'), { signal });
    // For touches, `gestures.ts` distinguishes single and double taps.
    on('click', () => byMouse && toggle());
    el.addEventListener('pointermove', ({ pointerType }) => pointerType === 'mouse' && showUi(), { signal });
    onActs(el, acts, { signal });
    seekTrack(track, {
      length,
      // Holding the track only moves the display. The video itself jumps once, in `onLeave`.
      onHold(part) {
        showPlace(part);
        showUi(false);
      },
      onLeave: (part) => goTo(part * length()),
      signal,
    });
  };

  // The markup leaves these buttons empty, so they get their icons even before the first start.
  showState();
  return {
    el,
    start() {
      life = new AbortController();
      el.classList.remove('lost');
      $('.empty', el)?.remove();
      // Binding comes before `play`, so that the first events of playback are already handled.
      bind(life.signal);
      el.classList.add('busy');
      video.preload = 'auto';
      // An element keeps its error until it loads again, so `play` alone wouldn't be enough.
      if (video.error) video.load();
      play();
    },
    end,
    rest() {
      end();
      showState();
      video.preload = 'metadata';
      // Setting the address loads the video anew, which returns it to the beginning and replaces a
      // `blob:` address.
      video.src = source;
    },
    destroy() {
      end();
      video.removeAttribute('src');
      // Removing the attribute alone doesn't release the file; loading without a source does.
      video.load();
    },
    toggleUi() {
      if (layer.classList.contains('bare')) showUi();
      else if (!video.paused) layer.classList.add('bare');
    },
    doubleTap(seconds) {
      if (!seconds) return toggle();
      jump(seconds);
      haptic(8);
      showJump(el, seconds);
    },
    key(event) {
      // Clicks the real button, so a key has the same effect as a press.
      const press = (act: string) => $(`.player-bar [data-act="${act}"]`, el)?.click();
      // By `code`, so that the keys work with every keyboard layout. A focused button keeps its own keys.
      const keys: Record<string, () => void> = {
        Space: toggle,
        KeyK: toggle,
        ArrowLeft: () => jump(-5),
        ArrowRight: () => jump(5),
        KeyM: () => press('mute'),
        KeyF: () => press('full'),
      };
      const { code } = event;
      if (!Object.hasOwn(keys, code) || (code === 'Space' && (event.target as Element).matches?.('button'))) return;
      // Reached only for the keys listed above; others keep what the browser does with them.
      event.preventDefault();
      keys[code]();
    },
  };
}
