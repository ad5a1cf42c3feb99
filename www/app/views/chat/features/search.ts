/*
 * Opens the search in a chat and lets the back action close it, with `searches` as the link
 * between the two.
 */
import type { Feature } from '../feature';
import type { ChatView } from '../view';

/** Conversations with an open search, and how to close it. */
const searches = new WeakMap<ChatView, () => void>();

async function search(view: ChatView): Promise<void> {
  const { searchMode } = await import('../search/search');
  // Tested after the import, because a second press or closing the chat can happen during it.
  if (searches.has(view) || view.signal.aborted) return;
  searches.set(
    view,
    searchMode(view, () => searches.delete(view)),
  );
}

export const feature: Feature = {
  chatMenu: [{ key: 'search', icon: 'search', label: 'Поиск по чату', run: search }],
  onBack(view) {
    const leave = searches.get(view);
    leave?.();
    // True tells the caller that there was a search to leave.
    return !!leave;
  },
};
