/*
 * Keeps the chosen part of a video and draws it as a track with two movable ends. Pointer and key
 * events are turned into times, and `move` holds them within the limits, redraws and tells the
 * listeners. The class never touches the video itself; its owner calls `begin` once the length is
 * known and `show` as the video plays. Before `begin` the track is hidden and all values are 0.
 */
import { dur } from '#common/format';
import { $, html } from '#kit/html';
import { pointIn } from '#kit/scale';

/** The shortest selection, in seconds. */
const SHORTEST = 0.5;
/**
 * Seconds to add for a key: a tenth for the arrows, a whole one for the page keys.
 */
const STEPS: Record<string, number> = { ArrowLeft: -0.1, ArrowRight: 0.1, ArrowDown: -0.1, ArrowUp: 0.1, PageDown: -1, PageUp: 1 };

export const selectionHtml = html`
  <div class="trim-times"><span>0:00</span><b>0:00</b><span>0:00</span></div>
  <div class="trim-track" hidden>
    <div class="frames"></div><i class="pick"></i><i class="now"></i>
    <button data-end="from" role="slider" aria-label="Начало"></button><button class="end" data-end="to" role="slider" aria-label="Конец"></button>
  </div>`;

type End = 'from' | 'to';

interface Listeners {
  /** An end was moved: the video shows that place. */
  onMove(time: number): void;
  /** The end was released. */
  onLeave(): void;
  /** The track was pressed between the ends. */
  onPress(time: number): void;
  signal: AbortSignal;
}

/** The selected part of a video, with two ends to drag. All values are in seconds. */
export class Selection {
  from = 0;
  to = 0;
  private length = 0;
  private readonly track: HTMLElement;

  constructor(
    private readonly el: HTMLElement,
    private readonly listeners: Listeners,
  ) {
    this.track = $('.trim-track', el)!;
    const { signal } = listeners;
    let held: End | null = null;
    // Runs after every press, but reports only when an end was held. Letting go of the track
    // itself does nothing.
    const leave = () => {
      if (held) listeners.onLeave();
      held = null;
    };
    // At 150 of 300 pixels in a video of 10 s this is 5 s. A pointer beyond the track gives times
    // outside the video, which `move` and `within` correct.
    const timeAt = (event: PointerEvent) => (pointIn(this.track, event).x / this.track.clientWidth) * this.length;
    const endOf = ({ target }: Event) => (target as HTMLElement).dataset.end as End | undefined;
    const on = <E extends 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel' | 'keydown'>(
      type: E,
      run: (event: HTMLElementEventMap[E]) => void,
    ) => this.track.addEventListener(type, run, { signal });
    on('pointerdown', (event) => {
      held = endOf(event) ?? null;
      if (!held) return listeners.onPress(this.within(timeAt(event)));
      // From here on the events are aimed at the track, even outside it. They no longer tell which
      // end was pressed, which is why `held` remembers it.
      this.track.setPointerCapture(event.pointerId);
      // Changes no value, but makes the video show the place of this end at once.
      this.move(held, this[held]);
    });
    on('pointermove', (event) => held && this.move(held, timeAt(event)));
    on('pointerup', leave);
    on('pointercancel', leave);
    on('keydown', (event) => {
      const end = endOf(event);
      if (!end || !Object.hasOwn(STEPS, event.key)) return;
      // Otherwise these keys might scroll the page as well.
      event.preventDefault();
      this.move(end, this[end] + STEPS[event.key]);
    });
  }

  /** Selects the whole video. */
  begin(length: number): void {
    Object.assign(this, { length, to: length });
    this.track.hidden = false;
    this.draw();
  }

  /** Whether nearly everything is selected: a few frames less aren't worth encoding the video again. */
  get whole(): boolean {
    return this.from < 0.05 && this.to > this.length - 0.05;
  }

  /**
   * The nearest time inside the selection, so a press outside the ends lands on one of them.
   */
  within(time: number): number {
    return Math.min(this.to, Math.max(this.from, time));
  }

  private move(end: End, time: number): void {
    // With the end at 3 s, the start stops at 2.5 s. The outer bound wins: in a video shorter than
    // `SHORTEST` the start stays at 0 and the end at the full length.
    if (end === 'from') this.from = Math.max(0, Math.min(time, this.to - SHORTEST));
    else this.to = Math.min(this.length, Math.max(time, this.from + SHORTEST));
    this.draw();
    this.listeners.onMove(this[end]);
  }

  /** Shows the playing position. */
  show(time: number): void {
    this.track.style.setProperty('--p', String(time / this.length));
  }

  private draw(): void {
    const { from, to, length, track } = this;
    track.style.setProperty('--a', String(from / length));
    track.style.setProperty('--z', String(to / length));
    // Start, length of the selection and end, in the order of the three elements in
    // `selectionHtml`.
    const texts = [from, to - from, to].map(dur);
    for (const [i, text] of texts.entries()) $('.trim-times', this.el)!.children[i].textContent = text;
    for (const end of ['from', 'to'] as const) {
      const handle = $(`[data-end="${end}"]`, track)!;
      Object.assign(handle, { ariaValueMin: '0', ariaValueMax: length.toFixed(1), ariaValueNow: this[end].toFixed(1) });
      handle.ariaValueText = dur(this[end]);
    }
  }
}
