import { dur } from '#common/format';
import { ignore } from '#core/async';
import { onActs } from '#kit/actions';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { Recorder } from '#media/recording/recorder';
import { VoiceRecorder } from '#media/recording/voice';
import { focusComposer, paintBtn } from '../composer/field';
import type { ChatView } from '../view';
import './recording.css';
import { drawWave } from './wave';

/** The circumference of the ring, in the units of its `viewBox`. */
const AROUND = 304.7;

/** "0:07,4". Rounded down, so that the seconds and the tenths agree. */
export function clock(seconds: number): string {
  const tenths = Math.floor(seconds * 10);
  const whole = Math.floor(tenths / 10);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')},${tenths % 10}`;
}

export interface PanelOptions {
  view: ChatView;
  button: HTMLElement;
  recorder: Recorder;
  /** The longest recording, in seconds. */
  limit: number;
  acts: { discard(): void; pause(): void };
  /** Removes the panel when it fires. */
  signal: AbortSignal;
}

/** The interface of a recording: the bar over the text field, the lock above the button, and the camera's picture for a round video. */
export class Panel {
  private readonly bar: HTMLElement;
  private readonly lock = h(html`<div class="rec-lock" aria-hidden="true">${icon('unlock', 20)}${icon('arrowUp', 20)}</div>`);
  private readonly round: HTMLElement | null;

  constructor(private readonly options: PanelOptions) {
    const { view, button, recorder, acts, signal } = options;
    const voice = recorder instanceof VoiceRecorder;
    this.bar = h(html`
      <div class="rec-bar" role="group" aria-label="Запись">
        <button class="icon-btn" data-act="discard" title="Удалить" aria-label="Удалить">${icon('trash')}</button>
        <i class="dot"></i><b role="timer">${clock(0)}</b>${voice && html`<canvas></canvas>`}
        <span class="grow">${icon('back', 18)}Влево — отмена</span>
        <button class="icon-btn" data-act="pause"></button>
      </div>`);
    onActs(this.bar, acts);
    this.round = voice ? null : this.mirror();
    this.coverField();
    view.$('.way-down')!.append(this.lock);
    button.classList.add('rec');
    paintBtn(button, voice ? 'mic' : 'videoNote', 'Идёт запись');
    this.showPaused(false);
    if (voice && recorder.an) {
      const beat = (level: number) => button.style.setProperty('--level', String(level));
      drawWave($<HTMLCanvasElement>('canvas', this.bar)!, recorder.an, beat, signal);
    }
    signal.addEventListener('abort', () => {
      for (const part of [this.bar, this.lock, this.round]) part?.remove();
      button.classList.remove('rec');
      button.removeAttribute('style');
    });
  }

  /**
   * Disables what lies beneath the bar, except for the focused text field: the on-screen keyboard would close and move
   * everything under the finger.
   */
  private coverField(): void {
    const { view, signal } = this.options;
    const line = view.$('.c-box > .line')!;
    const field = document.activeElement === view.ta ? view.ta : null;
    const touch = matchMedia('(pointer: coarse)').matches;
    const covered = [...(line.children as HTMLCollectionOf<HTMLElement>)].filter((part) => part !== field || !touch);
    for (const part of covered) part.inert = true;
    line.append(this.bar);
    signal.addEventListener('abort', () => {
      for (const part of covered) part.inert = false;
      if (field) focusComposer(view);
    });
  }

  private mirror(): HTMLElement {
    const { view, recorder, limit } = this.options;
    const round = h(html`
      <div class="rec-round">
        <div class="m-note">
          <video muted playsinline></video>
          <svg class="ring" viewBox="0 0 100 100" aria-hidden="true">
            <circle cx="50" cy="50" r="48.5"/><circle cx="50" cy="50" r="48.5" stroke-dasharray="${AROUND}" stroke-dashoffset="${AROUND}"/>
          </svg>
        </div>
        <b><span>${dur(0)}</span> <small>из ${dur(limit)}</small></b>
        <p>Отпустите, чтобы отправить · потяните вверх, чтобы не держать</p>
      </div>`);
    const video = $<HTMLVideoElement>('video', round)!;
    video.muted = true;
    video.srcObject = recorder.stream;
    video.play().catch(ignore);
    const foot = view.$('.way-down')!;
    foot.before(round);
    round.style.setProperty('--foot', `${view.el.clientHeight - foot.offsetTop}px`);
    return round;
  }

  showTime(seconds: number): void {
    $('[role="timer"]', this.bar)!.textContent = clock(seconds);
    if (!this.round) return;
    $('b > span', this.round)!.textContent = dur(seconds);
    const left = AROUND * (1 - Math.min(1, seconds / this.options.limit));
    $('circle:last-child', this.round)!.setAttribute('stroke-dashoffset', String(left));
  }

  showPaused(paused: boolean): void {
    for (const part of [this.bar, this.round]) part?.classList.toggle('paused', paused);
    const button = $('[data-act="pause"]', this.bar)!;
    button.title = button.ariaLabel = paused ? 'Продолжить' : 'Пауза';
    fill(button, icon(paused ? 'mic' : 'pause'));
  }

  /** Follows the finger, in pixels to the left and up from where it began. */
  showSlide(left: number, up: number): void {
    this.bar.style.setProperty('--dx', `${-left}px`);
    this.bar.style.setProperty('--seen', String(Math.max(0.2, 1 - left / 140)));
    this.lock.style.setProperty('--dy', `${-Math.min(60, up * 0.6)}px`);
    this.lock.classList.toggle('near', up > 50);
  }

  /** Shows that the finger may leave: from now on, a tap on the button sends the recording. */
  showLocked(): void {
    const { button } = this.options;
    this.showSlide(0, 0);
    this.bar.classList.add('locked');
    button.classList.replace('rec', 'ready');
    paintBtn(button, 'send', 'Отправить');
    fill(this.lock, icon('lock', 20));
    this.lock.classList.add('shut');
    if (this.round) $('p', this.round)!.textContent = 'Нажмите ➤, чтобы отправить';
  }
}
