import { mediaUrl } from '#core/address';
import { h, html } from '#kit/html';
import type { Listener, Player } from './player';

/** Plays a video file. */
export function playFile(src: string, { signal, ready, acted, waits, failed }: Listener): Player {
  const el = h(html`<video src="${mediaUrl(src)}" controls playsinline preload="auto"></video>`) as HTMLVideoElement;
  const on = (type: string, run: () => void) => el.addEventListener(type, run, { signal });
  on('loadedmetadata', ready);
  for (const type of ['play', 'pause', 'ended']) on(type, () => acted());
  on('seeked', () => acted(true));
  /** When the video ran out of data (ms), and how long loading took the last time (s). */
  let empty = 0;
  let took = 0;
  const wait = () => {
    empty ||= performance.now();
    waits(true);
  };
  on('loadstart', () => waits(true));
  on('seeking', wait);
  on('waiting', wait);
  on('canplay', () => {
    took = empty && (performance.now() - empty) / 1000;
    empty = 0;
    waits(false);
  });
  on('error', () => failed('Это видео не удалось открыть'));
  signal.addEventListener('abort', () => {
    el.pause();
    // Without this, the browser would go on loading the file.
    el.removeAttribute('src');
    el.load();
  });
  return {
    el,
    get slack() {
      // A jump discards loaded data. On a slow line the video may lag further behind, and jumps only when that gains more than
      // the new loading costs.
      return Math.max(1.5, 3 * (empty ? (performance.now() - empty) / 1000 : took));
    },
    get time() {
      return el.currentTime;
    },
    get length() {
      return el.duration || 0;
    },
    get playing() {
      return !el.paused;
    },
    seek(to) {
      el.currentTime = to;
    },
    play: () => el.play(),
    pause: () => el.pause(),
  };
}
