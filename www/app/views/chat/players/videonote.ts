import { dur } from '#common/format';
import type { Message } from '#common/types';
import { ignore } from '#core/async';
import { $, $$ } from '#kit/html';
import { pauseSound } from '#media/sound';
import type { ChatView } from '../view';

/** The circumference of the ring, in the units of its `viewBox`. */
export const AROUND = 301.6;

function paint(note: HTMLElement, fraction: number, time: number): void {
  $('.ring > circle', note)?.setAttribute('stroke-dashoffset', String(AROUND * (1 - fraction)));
  $('[data-time]', note)!.textContent = dur(time);
}

function rest(note: HTMLElement): void {
  note.classList.remove('playing');
  $<HTMLVideoElement>('video', note)?.pause();
}

export const restNotes = (view: ChatView): void => $$('.m-note.playing', view.list).forEach(rest);

/** Plays a round video with sound, or pauses it. */
export function toggleNote(view: ChatView, message: Message<'videonote'>, note: HTMLElement): void {
  const video = $<HTMLVideoElement>('video', note)!;
  if (!video.paused) return rest(note);
  restNotes(view);
  pauseSound();
  const length = message.media?.duration ?? 0;
  video.ontimeupdate = () => {
    const whole = Number.isFinite(video.duration) && video.duration ? video.duration : length || 1;
    // The last `timeupdate` comes after `ended`, and would show 0:00 in place of the length.
    if (!video.paused) paint(note, Math.min(1, video.currentTime / whole), video.currentTime);
  };
  video.onended = () => {
    rest(note);
    video.currentTime = 0;
    paint(note, 0, length);
  };
  video.muted = false;
  note.classList.add('playing');
  video.play().catch(ignore);
  note.scrollIntoView({ block: 'nearest' });
}
