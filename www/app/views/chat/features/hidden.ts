/*
 * Draws messages whose files are marked `once` with their own body, and offers two ways to send
 * covered media. The spoiler entry leaves picking and adding to `pickInto`. The view-once entry
 * picks the files itself, so that it can empty the tray between the two steps.
 */
import { filesOf } from '#common/messages/content';
import { busy } from '#kit/actions';
import { pickFiles } from '#kit/files';
import { openOnce } from '#screens';
import { once } from '../bubbles/once';
import { revealSpoiler } from '../bubbles/spoiler';
import { addAttachments, clearTray, pickInto } from '../composer/tray';
import type { Feature } from '../feature';

/** Pictures behind a spoiler, and view-once media. */
export const feature: Feature = {
  covers: [{ when: (message) => filesOf(message).once, body: once }],
  messageActs: {
    unveil: (_, message, element) => revealSpoiler(message, element),
    once: (_, message, card) => busy(card, () => openOnce(message)),
  },
  attachMenu: [
    {
      key: 'spoiler',
      icon: 'eyeOff',
      label: 'Со спойлером',
      run: (view) => pickInto(view, 'image/*,video/*', { multiple: true }, { spoiler: true }),
    },
    {
      key: 'once',
      icon: 'flame',
      label: 'Один просмотр',
      when: (view) => view.withPerson,
      run: async (view) => {
        const files = await pickFiles('image/*,video/*');
        // With nothing picked, the tray keeps what it held, because it is cleared below this
        // check.
        if (!files.length) return;
        clearTray(view);
        // A view-once message carries one file: of three picked, the first is added.
        addAttachments(view, files.slice(0, 1), { once: true });
      },
    },
  ],
};
