import { $$ } from '#kit/html';
import type { ChatView } from '../view';
import { dropVoice } from './voice';

export { toggleNote } from './videonote';
export { nextSpeed, seekVoice, toggleVoice } from './voice';

/** Silences a conversation that closes. */
export function stopPlayers(view: ChatView): void {
  dropVoice(view);
  for (const video of $$<HTMLVideoElement>('video', view.el)) video.pause();
}
