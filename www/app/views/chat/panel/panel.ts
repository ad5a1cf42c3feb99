/*
 * Assembles the panel with its emoji, sticker and GIF tabs and places it after the composer.
 * `openPanel` imports this module on demand, builds the panel once for a view, and later only
 * switches tabs through `selectTab`.
 */
import { emojiTable } from '#components/emojitable';
import { h, html } from '#kit/html';
import { type Tabs, tabs } from '#kit/tabs';
import { typeOver } from '#kit/typeover';
import type { ChatView } from '../view';
import { drawGifs } from './gifs';
import { drawStickers } from './stickers';
import type { PanelTab } from './toggle';
import './panel.css';

export { emojiRead } from '#media/customemoji';

/**
 * Keyed weakly, so the entry doesn't keep a closed conversation in memory.
 */
const parts = new WeakMap<ChatView, Tabs<PanelTab>>();

/** Builds the panel below the text field. It stays in the page until the conversation closes. */
export function buildPanel(view: ChatView, start?: PanelTab): HTMLElement {
  const panel = h(html`<div class="emoji-panel"></div>`);
  view.$('.composer')!.after(panel);
  const { signal } = view;
  const group = tabs<PanelTab>(
    panel,
    {
      emoji: {
        label: 'Эмодзи',
        // `view.ta` is read at each pick, not when the tab is drawn; without a text field the pick
        // does nothing.
        draw: (pane, signal) => emojiTable(pane, { pick: (text) => view.ta && typeOver(view.ta, text), custom: { chat: view.id }, signal }),
      },
      stickers: { label: 'Стикеры', draw: (pane, signal) => drawStickers(view, pane, signal) },
      gif: { label: 'GIF', draw: (pane, signal) => drawGifs(view, pane, signal) },
    },
    { label: 'Эмодзи, стикеры и GIF', start, segments: true, signal },
  );
  parts.set(view, group);
  return panel;
}

/**
 * Before `buildPanel` has run for the view there is no entry, and the call does nothing.
 */
export const selectTab = (view: ChatView, tab: PanelTab): void => parts.get(view)?.show(tab);
