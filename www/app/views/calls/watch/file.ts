import { mediaUrl } from '#core/address';
import { h, html } from '#kit/html';
import type { Listener, Player } from './player';

/** Plays a video file. */
export function playFile(src: string, { signal, ready, acted, failed }: Listener): Player {
  const el = h(html`<video src="${mediaUrl(src)}" controls playsinline preload="auto"></video>`) as HTMLVideoElement;
  const on = (type: string, run: () => void) => el.addEventListener(type, run, { signal });
  on('loadedmetadata', ready);
  for (const type of ['play', 'pause', 'ended']) on(type, () => acted());
  on('seeked', () => acted(true));
  on('error', () => failed('Это видео не удалось открыть'));
  signal.addEventListener('abort', () => {
    el.pause();
    // Otherwise it goes on loading.
    el.removeAttribute('src');
    el.load();
  });
  return {
    el,
    slack: 1.5,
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
