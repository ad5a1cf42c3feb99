import { parseName } from '#common/trackname';
import { mayOpen } from '#components/files';
import { ignore } from '#core/async';
import { pickFiles, videoMeta } from '#kit/files';
import type { Feature } from '../feature';
import { seekMusic, toggleMusic } from '../players/music';
import { sendMedia } from '../sending/media';
import type { ChatView } from '../view';

/** So many tracks are sent at once. */
const MOST = 10;

/** Sends music files with their duration, and with artist and title from the file name. */
async function sendMusic(view: ChatView, files: readonly File[]): Promise<void> {
  for (const file of files.slice(0, MOST)) {
    const { duration } = await videoMeta(file);
    // `sendMedia` has already shown the error, and the other tracks are sent all the same.
    sendMedia(view, 'audio', file, file.name, { duration: Math.round(duration), ...parseName(file) }).catch(ignore);
  }
}

export const feature: Feature = {
  messageActs: {
    music: async (view, message) => (await mayOpen(message)) && toggleMusic(view, message),
    seekMusic,
  },
  attachMenu: [
    { key: 'music', icon: 'musicFill', label: 'Музыка', run: async (view) => sendMusic(view, await pickFiles('audio/*', true)) },
  ],
};
