/*
 * Sorts messages of a chat marked `saved` into folders, and attaches a bar when such a chat opens.
 */
import { untilLoaded } from '#core/net/untilanswered';
import type { Feature } from '../feature';

export const feature: Feature = {
  messageMenu: [
    {
      key: 'folder',
      icon: 'folder',
      label: (_, { saved_folder }) => (saved_folder ? 'Сменить папку' : 'В папку…'),
      when: ({ chat }, { id }) => chat.saved && id,
      run: async (_, message) => (await import('../saved/move')).moveToFolder(message),
    },
  ],
  onOpen: (view) => {
    // The chat may be closed while the bar's code loads, so the signal is tested after loading,
    // just before attaching.
    if (view.chat.saved)
      void untilLoaded(() => import('../saved/bar')).then(({ attachSavedBar }) => view.signal.aborted || attachSavedBar(view));
  },
};
