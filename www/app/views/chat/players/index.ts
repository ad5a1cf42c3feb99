import { $$ } from '#kit/html';
import { pauseSound } from '#media/sound';
import type { ChatView } from '../view';
import { restNotes } from './videonote';
import { dropVoice } from './voice';

export { toggleNote } from './videonote';
export { nextSpeed, seekByKeys, seekVoice, toggleVoice } from './voice';

/** Stops all sound for a recording. */
export function hushPlayers(view: ChatView): void {
  pauseSound();
  restNotes(view);
}

/** Stops the sound of a conversation that closes. */
export function stopPlayers(view: ChatView): void {
  dropVoice(view);
  for (const video of $$<HTMLVideoElement>('video', view.el)) video.pause();
}
