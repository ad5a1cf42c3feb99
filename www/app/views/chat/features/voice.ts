/*
 * Connects voice and video notes to the shared players, and offers to turn speech into text. The
 * transcript may also arrive as a realtime event, which writes it into the loaded message.
 */
import type { Message } from '#common/types';
import { bus } from '#core/bus';
import { editMessage } from '#core/messages/loaded';
import type { Feature } from '../feature';
import { nextSpeed, seekByKeys, seekVoice, stopPlayers, toggleNote, toggleVoice } from '../players';
import type { ChatView } from '../view';
import { canTranscribe } from '../words/more';

const transcribe = async (view: ChatView, message: Message) => (await import('../words/ask')).transcribe(view, message);

// Registered once, when the module loads, and tied to no view, so it outlasts each opened chat.
bus.on('ws:transcript', ({ chat_id, id, text }) => editMessage(chat_id, id, (message) => ({ ...message, transcript: text })));

export const feature: Feature = {
  messageActs: {
    voice: toggleVoice,
    seek: seekVoice,
    speed: nextSpeed,
    note: toggleNote,
    transcribe,
  },
  messageMenu: [
    {
      key: 'transcribe',
      icon: 'textSize',
      label: 'Расшифровать в текст',
      when: (_, message) => canTranscribe(message),
      run: transcribe,
    },
  ],
  onOpen(view) {
    seekByKeys(view);
    // Leaving the chat aborts the signal, which stops this view's players.
    view.signal.addEventListener('abort', () => stopPlayers(view), { once: true });
  },
};
