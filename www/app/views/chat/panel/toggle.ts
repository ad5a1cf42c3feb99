import { after } from '#core/async';
import { state } from '#core/state';
import { fill } from '#kit/html';
import { icon } from '#kit/icons';
import { focusComposer } from '../composer/field';
import type { ChatView } from '../view';

export type PanelTab = 'emoji' | 'stickers' | 'gif';

const panelOf = (view: ChatView) => view.$(':scope > .emoji-panel');

/** The panel takes no keyboard's place on the screen: one writes on beside it. */
export const besideKeys = (): boolean => matchMedia('(pointer: fine)').matches;

export const isPanelOpen = (view: ChatView): boolean => panelOf(view)?.hidden === false;

function showOpen(view: ChatView, open: boolean): void {
  const button = view.$('[data-act="emoji"]');
  if (!button) return;
  button.ariaExpanded = String(open);
  fill(button, icon(open ? 'keyboard' : 'smile'));
}

/** The panel with emoji, stickers and GIFs takes the place of the on-screen keyboard. */
export async function openPanel(view: ChatView, tab?: PanelTab): Promise<void> {
  const { buildPanel, selectTab, emojiRead } = await import('./panel');
  // With the user's own emoji there from the start, nothing moves under the finger.
  await emojiRead;
  if (view.signal.aborted || !view.ta) return;
  if (!besideKeys()) view.ta.blur();
  // Whoever came by key goes on into the panel.
  else if (document.activeElement !== view.$('[data-act="emoji"]')) focusComposer(view);
  const known = panelOf(view);
  if (known && tab) selectTab(view, tab);
  (known ?? buildPanel(view, tab)).hidden = false;
  showOpen(view, true);
  after(360, () => isPanelOpen(view) && view.place.below < 400 && !state.partial.has(view.id) && view.place.toEnd(), view.signal);
}

/** False when it wasn't open. */
export function closePanel(view: ChatView): boolean {
  if (!isPanelOpen(view)) return false;
  const panel = panelOf(view)!;
  const focused = panel.contains(document.activeElement);
  panel.hidden = true;
  showOpen(view, false);
  // A key goes on from where it came, and not from the top of the page.
  if (focused) (besideKeys() ? view.ta : view.$('[data-act="emoji"]'))?.focus({ preventScroll: true });
  return true;
}
