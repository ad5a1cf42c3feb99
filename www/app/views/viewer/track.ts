/*
 * Turns pointer events on a seek bar into fractions of its width. Every press, move or release
 * that counts goes through `follow`, which shifts the time mark and returns the fraction. While
 * the `held` class is set, moves also go to `onHold`, and the release ends the drag with a single
 * `onLeave`.
 */
import { dur } from '#common/format';
import { $, html } from '#kit/html';
import { pointIn } from '#kit/scale';

export const trackHtml = html`
  <div class="player-track" role="slider" tabindex="0" aria-label="Перемотка" aria-valuemin="0">
    <i></i><i></i><span></span><span class="at"><output></output></span>
  </div>`;

interface Track {
  /** The length in seconds. */
  length(): number;
  /** The position (0 to 1) is being dragged, and only shown. */
  onHold(part: number): void;
  onLeave(part: number): void;
  signal: AbortSignal;
}

/** The track below a video. Pressing or dragging it seeks, and hovering shows the time. */
export function seekTrack(track: HTMLElement, { length, onHold, onLeave, signal }: Track): void {
  const mark = $('.at', track)!;
  const follow = (event: PointerEvent): number => {
    // A captured pointer can be beyond the track: 250 px on a track of 200 px would give 1.25,
    // which becomes 1.
    const part = Math.min(1, Math.max(0, pointIn(track, event).x / track.clientWidth));
    mark.style.setProperty('--p', String(part));
    $('output', mark)!.textContent = dur(part * length());
    return part;
  };
  const isHeld = () => track.classList.contains('held');
  const leave = (event: PointerEvent) => {
    // A release without an accepted press, such as that of the right button, must not seek.
    if (!isHeld()) return;
    track.classList.remove('held');
    onLeave(follow(event));
  };
  track.addEventListener(
    'pointerdown',
    (event) => {
      if (event.button) return;
      // The capture keeps the moves and the release coming here after the pointer has left the
      // narrow track.
      track.setPointerCapture(event.pointerId);
      track.classList.add('held');
      onHold(follow(event));
    },
    { signal },
  );
  track.addEventListener(
    'pointermove',
    (event) => {
      const part = follow(event);
      if (isHeld()) onHold(part);
    },
    { signal },
  );
  track.addEventListener('pointerup', leave, { signal });
  track.addEventListener('pointercancel', leave, { signal });
}
