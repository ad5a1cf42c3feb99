import { after } from '#core/async';
import { state } from '#core/state';
import { fill } from '#kit/html';
import { icon } from '#kit/icons';
import { focusComposer } from '../composer/field';
import type { ChatView } from '../view';

export type PanelTab = 'emoji' | 'stickers' | 'gif';

const panelOf = (view: ChatView) => view.$(':scope > .emoji-panel');

/** With a mouse there is no on-screen keyboard that the panel would replace: the focus stays in the text. */
export const besideKeys = (): boolean => matchMedia('(pointer: fine)').matches;

export const isPanelOpen = (view: ChatView): boolean => panelOf(view)?.hidden === false;

function showOpen(view: ChatView, open: boolean): void {
  const button = view.$('[data-act="emoji"]');
  if (!button) return;
  button.ariaExpanded = String(open);
  fill(button, icon(open ? 'keyboard' : 'smile'));
}

/** Opens the panel in place of the on-screen keyboard. */
export async function openPanel(view: ChatView, tab?: PanelTab): Promise<void> {
  const { buildPanel, selectTab, emojiRead } = await import('./panel');
  // Without the user's recent emoji, the rows would move under the finger a moment later.
  await emojiRead;
  if (view.signal.aborted || !view.ta) return;
  if (!besideKeys()) view.ta.blur();
  // If the panel was opened by key, the focus stays on its button, from where Tab leads into the panel.
  else if (document.activeElement !== view.$('[data-act="emoji"]')) focusComposer(view);
  const known = panelOf(view);
  if (known && tab) selectTab(view, tab);
  (known ?? buildPanel(view, tab)).hidden = false;
  showOpen(view, true);
  after(360, () => isPanelOpen(view) && view.place.below < 400 && !state.partial.has(view.id) && view.place.toEnd(), view.signal);
}

/** Returns whether the panel was open. */
export function closePanel(view: ChatView): boolean {
  if (!isPanelOpen(view)) return false;
  const panel = panelOf(view)!;
  const focused = panel.contains(document.activeElement);
  panel.hidden = true;
  showOpen(view, false);
  // The focus would be lost with the panel: it goes to where it came from.
  if (focused) (besideKeys() ? view.ta : view.$('[data-act="emoji"]'))?.focus({ preventScroll: true });
  return true;
}
