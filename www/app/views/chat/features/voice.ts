import { isReady, transcribe } from '#screens';
import { videonote } from '../bubbles/videonote';
import { voice } from '../bubbles/voice';
import type { Feature } from '../feature';
import { nextSpeed, seekVoice, stopPlayers, toggleNote, toggleVoice } from '../players';

export const feature: Feature = {
  bubbles: { voice, videonote },
  messageActs: {
    voice: toggleVoice,
    seek: seekVoice,
    speed: nextSpeed,
    note: toggleNote,
    transcribe: (_, message) => transcribe(message),
  },
  messageMenu: [
    {
      key: 'transcribe',
      icon: 'textSize',
      label: 'Расшифровать в текст',
      when: (_, { id, type, __enc: secret }) => isReady(transcribe) && (type === 'voice' || type === 'videonote') && id && !secret,
      run: (_, message) => transcribe(message),
    },
  ],
  onOpen: (view) => view.signal.addEventListener('abort', () => stopPlayers(view), { once: true }),
};
